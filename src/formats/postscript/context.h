// One run of a PostScript program. The language is a lenient one: undefined names are pushed, and an operator that
// fails loses the operands that it has taken.
#pragma once

#include "formats/postscript/graphics_state.h"
#include "formats/postscript/scanner.h"
#include "foundation/random.h"

namespace postscript {

class Painter;

enum class Error : uint32_t {
    None = 0,
    WrongKind = 2,
    TooFewOperands = 3, // or a syntax error
    OutOfRange = 6,
    Undefined = 7,
    Quit = 8,
    Exit = 9,
    Stop = 10,
    NoSignature = 11,
    IsPdf = 12,
    Endless = 13, // the program took more steps, depth or memory than any drawing of its size needs
    Cancelled = 14,
};

struct Limits {
    int64_t steps;
    size_t bytes;

    static Limits ForFileOf(size_t size);
};

class CVX_PostscriptVMContext {
public:
    explicit CVX_PostscriptVMContext(Limits limits, Painter* own_painter = nullptr);
    CVX_PostscriptVMContext(const Context&) = delete;
    Context& operator=(const Context&) = delete;

    // One of the two, once. A failure without an error code counts as the end of the program.
    bool Run(std::string_view file);
    bool RunWithoutHeader(std::string_view program);

    // Executing
    bool ExecuteObject(Object object); // as it stands in a program: procedures are pushed
    bool Execute(Object value);        // as the value of a name: procedures run
    bool ExecuteElements(const Array& procedure);
    bool Fail(Error code); // false

    // Operators whose work grows with their operands say so. False once the run is given up, which nothing catches.
    bool Spend(size_t steps);
    bool GiveUp(Error code); // false
    bool IsGivenUp() const { return given_up_ != Error::None; }

    // Operands. The top one comes first; one of the wrong kind is taken too.
    bool Pop(Object& out);
    bool Pop(Object& out, Kind kind);
    bool PopNumber(Object& out);
    bool PopProcedure(Object& out);
    bool PopNumbers(std::span<double> out); // the top one comes last
    bool PopReals(std::span<double> out);   // likewise, of any kind
    bool Discard(int count);
    template<class... Values>
    bool Push(Values... values) // true
    {
        (operands.emplace_back(values), ...);
        return true;
    }

    // Names: the top dictionary first, then the short names that drawing programs use
    Object* Find(Name name, Dict** out_dict = nullptr);
    Object* FindExactly(Name name, Dict** out_dict = nullptr);

    String* NewString(std::string_view bytes) { return heap.Make<String>(std::string(bytes)); }
    Array* NewArray(std::vector<Object> elements) { return heap.Make<Array>(std::move(elements)); }
    Array* NewProcedure(std::vector<Object> elements = {});

    GraphicsState& State() { return states.back(); }

    Heap heap;
    CVX_PostscriptScanner scanner{*this};
    Painter* const painter;    // or none
    bool has_texts = false;    // which nothing draws
    bool has_pictures = false; // that couldn't be painted
    bool has_gaps = false;     // since something failed, and the program hadn't provided for it

    std::vector<Object> operands;
    std::vector<Dict*> dictionaries; // the system's, the global and the user's stay at the bottom
    std::vector<GraphicsState> states;
    File* data_file = nullptr; // what currentfile gives while a binary section is read

    struct {
        Dict *system, *global, *user, *illustrator, *error, *internal, *page_device, *global_fonts, *halftone;
        Dict* categories; // of resources
    } standard = {};
    Array* standard_encoding = nullptr; // once it was asked for

    Error error = Error::None; // the last one, also when the run went on
    bool running = false, stop_requested = false, exit_requested = false;
    bool global_allocation = false, packing = false;
    int32_t cache_limit = 13003;
    RandomSequence random;

private:
    struct Section {
        CommentCode end;
        bool recovers;
    };

    void BuildDictionaries();
    bool ScanHeader(std::string_view file);
    bool RunLoop();
    bool HandleStructuredComment(CommentCode code);
    bool SkipTo(std::initializer_list<CommentCode> ends);
    bool Recover();
    bool CheckLimits();
    void CollectGarbage();

    bool CloseBracket(Bracket opening);

    Limits limits_; // the steps are those that are left
    int64_t steps_to_check_ = 0;
    int depth_ = 0;
    Error given_up_ = Error::None;
    std::vector<Section> sections_; // that are open
};

} // namespace postscript
