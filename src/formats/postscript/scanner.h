// Cuts the text of a program into objects.
#pragma once

#include "formats/postscript/object.h"

namespace postscript {

// The integer of a structured comment: those of the document structuring conventions, then Illustrator's
enum class CommentCode : int32_t {
    Other = 1,
    EndComments,
    BeginProlog,
    EndProlog,
    BeginResource,
    EndResource,
    BeginSetup,
    EndSetup,
    Page,
    PageTrailer,
    BeginPageSetup,
    EndPageSetup,
    Trailer,
    BeginDefaults,
    EndDefaults,
    IncludeResource,
    BeginBinary,
    EndBinary,
    Eof,
    LanguageLevel,
    BeginLayer,
    EndLayer,
    Note,
    File,
    BeginRaster,
    EndRaster,
    BeginNonPrinting,
    EndNonPrinting,
    BeginPalette,
    EndPalette,
};

CommentCode ClassifyComment(std::string_view keyword);

struct BinarySection {
    std::string_view header, data;
};

// Lines may end in any way. Escapes in strings stay as they are written.
class CVX_PostscriptScanner {
public:
    explicit CVX_PostscriptScanner(Context& context) : context_(context) {}

    void SetInput(std::string_view text) { rest_ = text; } // it must outlive the run

    // Nothing at the end of the input and at a syntax error, behind which reading can go on
    std::optional<Object> NextToken();
    void PushBack(Object object) { pushed_back_ = object; }
    bool IsAtEnd() const { return end_of_input_; }
    std::vector<std::string_view> GetCommentArguments() const; // the first words behind the last structured comment

    // Data that stands in the program
    std::string_view ReadLine();
    std::string_view GetData();  // all that follows the last token and one space
    void SkipData(size_t count); // of that
    std::string_view GetRest() const { return rest_; }
    std::optional<std::string_view> ReadAscii85String(); // up to "~>", without the ">"
    std::optional<BinarySection> ReadBinaryData();

private:
    bool SkipSpace(); // false at the end
    std::string_view Take(size_t count);
    bool TakePrefix(std::string_view prefix);
    std::string_view TakeRegularToken();
    void SkipLineEnd();
    bool SkipThroughLineWith(std::string_view text);
    std::nullopt_t EndOfInput();

    std::optional<Object> ReadObject();
    Object ParseNumberOrName(std::string_view token);
    std::optional<Object> ReadName();
    std::optional<Object> ReadAngleBracket();
    std::optional<Object> ReadString();
    std::optional<Object> ReadHexString();
    std::optional<Object> ReadPacket();
    std::optional<Object> ReadProcedure();
    std::optional<Object> ReadComment();
    CommentCode FollowPlacedDocuments(std::string_view keyword);

    Context& context_;
    std::string_view rest_, comment_arguments_;
    std::optional<Object> pushed_back_;
    int depth_ = 0;            // of objects within objects
    int placed_documents_ = 0; // that are open
    bool end_of_input_ = false;
    bool is_behind_token_ = false; // the space that ends it is none of the data
};

} // namespace postscript
