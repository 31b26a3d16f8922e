// Runs one page of a PDF file and tells a client what it draws, also outside of the page's crop box.
#pragma once

#include "formats/pdf/reader/client.h"
#include "formats/pdf/reader/text_object.h"

namespace vxpdf {

class CVX_PdfParserContext {
public:
    explicit CVX_PdfParserContext(PdfClient& client) : client_(client) {}

    static int OpenDocument(const CVX_FilePath& file); // the number of its pages; 0 when it can't be read
    // Once. False when there is no such page, or its content breaks off; what the client got until then stands.
    bool RunPage(const CVX_FilePath& file, int page_index);

    // For the client, while the page runs
    // All cells that reach into the area, which is in the pattern's coordinates. The matrix leads from those to the
    // present ones.
    void Tile(const CVX_PdfPattern& pattern, const Bounds& area, const CVX_Matrix3x3& matrix);
    void Abandon() { status_ = Status::Abandoned; }

    bool IsLocked() const { return is_locked_; } // the file, by a password

    // By the client, by the user, or because the page asks for more work than any drawing does
    bool IsAbandoned() const { return status_ == Status::Abandoned; }

private:
    enum class Status { Running, Failed, Abandoned };
    enum class Role { Stroke, Fill };

    struct CVX_PdfGraphicsState {
        const CVX_PdfColorSpace *stroke_space = nullptr, *fill_space = nullptr;
        RgbColor fill_color;
        bool has_soft_mask = false;
        int blend_mode = 0;
    };

    using Operands = std::span<const Operand>;
    struct Operator;
    static const Operator* FindOperator(std::string_view keyword);

    // Content
    void RunContentStream(std::string_view content);
    void Run(const Operator& found, Operands operands);
    void RunNested(std::string_view content, Value resources, const CVX_Matrix3x3& matrix, const Bounds& box,
                   bool is_transparency_group = false);
    void RunForm(Value form);
    void BeginMarkedContent(Operands operands);
    void Spend(size_t work);
    Value FindResource(const char* category, const std::string& name) const;

    // The state
    void Save();
    void Restore();
    void ApplyExtGState(Value dictionary);
    void ApplySoftMask(Value mask);
    void SetDash(const Operand& lengths);

    // Colors
    const CVX_PdfColorSpace*& SpaceOf(Role role);
    const CVX_PdfColorSpace& FindColorSpace(const std::string& name);
    const CVX_PdfColorSpace& LoadColorSpace(Value definition);
    void SetDeviceColor(Role role, const CVX_PdfColorSpace& space, Operands operands);
    void SetColor(Role role, Operands operands, bool with_profile);
    void SetPatternColor(Role role, const std::string& name);
    void Report(Role role, const RgbColor& color);
    const CVX_PDFParser_Gradient* LoadShading(Value dictionary);
    const CVX_PdfPattern* LoadPattern(Value dictionary);

    void PaintXObject(Value object);
    void PaintInlinePicture(const InlinePicture& inline_picture);
    void PaintPicture(Value picture);

    // Texts
    CVX_PdfTextObject& Text() { return texts_.empty() ? stray_text_ : texts_.back(); }
    void BeginText();
    void EndText();
    void SetFont(const std::string& name, double size);
    void ShowString(const Operand& string);
    void ShowArray(const Operand& array);

    PdfClient& client_;
    Document* document_ = nullptr; // while a page runs
    Status status_ = Status::Running;
    bool is_locked_ = false;
    size_t work_ = 0;
    Point current_point_;
    int hidden_depth_ = 0;         // of marked content, from the piece on that lies on a hidden layer
    std::vector<Value> resources_; // of the page, then of each form that is running
    std::vector<CVX_PdfGraphicsState> states_{1};
    size_t kept_states_ = 1; // the running content can't restore these

    std::vector<CVX_PdfTextObject> texts_;
    CVX_PdfTextObject stray_text_; // takes what is set outside of texts
    const CVX_PdfFont* last_font_ = nullptr;
    int last_font_size_ = 12;

    // What was read, by the identity of its object
    ColorSpaces spaces_;
    std::map<const void*, std::optional<CVX_PDFParser_Gradient>> shadings_;
    std::map<const void*, std::optional<CVX_PdfPattern>> patterns_;
    std::map<const void*, std::string> forms_;
    std::map<const void*, Value> pictures_; // that stand in the content, by the place of their data
    std::map<const void*, CVX_PdfFont> fonts_;
};

} // namespace vxpdf
