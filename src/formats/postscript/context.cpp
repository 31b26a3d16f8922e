/*
 * Runs PostScript programs token by token. Run reads the header first, RunWithoutHeader starts at
 * once, and both then let RunLoop take objects from the scanner and hand them to ExecuteObject or,
 * for structured comments, to HandleStructuredComment. Operators and procedures share the stacks
 * of operands, dictionaries and graphics states, and report failure by returning false. Recover
 * can pass over a failure while a preparing section is innermost. GiveUp can't be passed over: it
 * makes Spend return false from then on, which unwinds the nested calls back to RunLoop.
 */
#include "formats/postscript/context.h"

#include "formats/postscript/images.h"
#include "formats/postscript/operators/operators.h"
#include "platform/system/cancel.h"

#include <algorithm>

namespace postscript {

namespace {

constexpr int DeepestCalls = 500; // each takes some frames of the thread's stack
constexpr size_t MostOperands = 1'000'000, MostPathNodes = 2'000'000, MostStates = 100'000, MostDictionaries = 100'000;
constexpr int64_t StepsBetweenChecks = 1000;

// Gives the full name for a short one, or an empty view when there is none. Find asks here after
// the dictionaries, so a program that defines its own "f" keeps it.
std::string_view ResolveAlias(std::string_view name)
{
    static constexpr std::pair<std::string_view, std::string_view> aliases[] = {
        {"mo", "moveto"},
        {"li", "lineto"},
        {"cv", "curveto"},
        {"cp", "closepath"},
        {"f", "fill"},
        {"ef", "eofill"},
        {"s", "stroke"},
        {"colr", "setcolor"},
        {"gry", "setgray"},
        {"rgb", "setrgbcolor"},
        {"cmyk", "setcmykcolor"},
        {"clp", "clip"},
        {"eclp", "eoclip"},
        {"ct", "concat"},
        {"CorelPtrnDoFill", "eofill"},
        {"FontMatrix", "fontmatrixkludge"},
    };
    for (const auto& [alias, meant] : aliases) {
        if (alias == name)
            return meant;
    }
    return {};
}

std::optional<CommentCode> CodeOf(const Object& object)
{
    return object.kind == Kind::StructuredComment ? std::optional(CommentCode(object.integer)) : std::nullopt;
}

} // namespace

// The budget grows with the file: 1,000,000 bytes get 150,000,000 steps and 268,435,456 +
// 64,000,000 bytes of heap.
Limits Limits::ForFileOf(size_t size)
{
    return {50'000'000 + 100 * static_cast<int64_t>(size), (size_t(256) << 20) + 64 * size};
}

Context::CVX_PostscriptVMContext(Limits limits, Painter* own_painter) : painter(own_painter), limits_(limits)
{
    states.emplace_back().color_space = MakeColorSpace(*this, "DeviceGray", {});
    BuildDictionaries();
}

void Context::BuildDictionaries()
{
    const auto make = [&](std::string_view name, std::initializer_list<OperatorTable> tables = {}) {
        Dict* dict = heap.Make<Dict>(name);
        for (const OperatorTable& table : tables) {
            for (const Operator& row : table)
                heap.Put(*dict, row.name, &row);
        }
        return dict;
    };
    standard = {
        .system = make("systemdict", {StackOperators(), CompositeOperators(), DictionaryOperators(), MathOperators(),
                                      ControlOperators(), ConversionOperators(), MatrixOperators(), StateOperators(),
                                      ColorOperators(), PathOperators(), PatternOperators(), ResourceOperators(),
                                      FileOperators(), FontOperators(), DeviceOperators()}),
        .global = make("globaldict"),
        .user = make("userdict"),
        .illustrator = make("systemai_dict", {IllustratorOperators()}),
        .error = make("errordict"),
        .internal = make("internaldict"),
        .page_device = make("pagedevicedict"),
        .global_fonts = make("GlobalFontDirectory"),
        .halftone = make("current", {HalftoneOperators()}),
        .categories = make(""),
    };
    heap.Put(*standard.system, "languagelevel", 3);
    // Names are looked up from the back, so the Illustrator operators win over userdict, and
    // userdict over systemdict.
    dictionaries = {standard.system, standard.global, standard.user, standard.illustrator};
}

// The run

bool Context::Run(std::string_view file)
{
    return ScanHeader(file) && RunLoop();
}

bool Context::RunWithoutHeader(std::string_view program)
{
    scanner.SetInput(program);
    return RunLoop();
}

bool Context::ScanHeader(std::string_view file)
{
    constexpr size_t Start = 1024; // plain programs begin there, behind a printer's commands at most
    size_t signature = file.find("%!PS-Adobe");
    // Newer Illustrator files are PDF files that hold pieces of PostScript, which aren't the drawing.
    if (file.starts_with("%PDF-") || (signature == file.npos && file.find("%PDF-") != file.npos) ||
        file.substr(0, Start).find("/DSC_OPDFREAD true") != file.npos) // a program that reads the PDF file behind it
        return Fail(Error::IsPdf);
    // The bare "%!" is tried after the PDF test, so a PDF file with a stray "%!" near its start is
    // still refused as one.
    if (signature == file.npos)
        signature = file.substr(0, Start).find("%!");
    if (signature == file.npos)
        return Fail(Error::NoSignature);
    scanner.SetInput(file.substr(signature));
    scanner.ReadLine();

    while (const std::optional<Object> object = scanner.NextToken()) {
        // The first token that is no comment belongs to the program, so it goes back for RunLoop
        // to read.
        if (!CodeOf(*object))
            scanner.PushBack(*object);
        if (!CodeOf(*object) || CodeOf(*object) == CommentCode::EndComments)
            return true;
        if (CodeOf(*object) != CommentCode::LanguageLevel)
            continue;
        const std::vector<std::string_view> arguments = scanner.GetCommentArguments();
        const int32_t level = arguments.size() == 1 ? Truncate(ParseRealToken(arguments[0]).value_or(0)) : 0;
        if (level >= 1 && level <= 3)
            heap.Put(*standard.system, "languagelevel", level);
    }
    return false;
}

bool Context::RunLoop()
{
    for (running = true; running;) {
        if (heap.IsWorthCollecting())
            CollectGarbage();
        const std::optional<Object> object = scanner.NextToken();
        if (!object && scanner.IsAtEnd())
            break;
        bool goes_on = false;
        // Fail gives false, so it records the error and leaves it to Recover whether the run goes
        // on. Failures of structured comments don't get that chance.
        if (!object)
            goes_on = Fail(Error::TooFewOperands) || Recover();
        else if (const std::optional<CommentCode> code = CodeOf(*object))
            goes_on = HandleStructuredComment(*code);
        else
            goes_on = ExecuteObject(*object) || Recover();

        // Comes before the other outcome because an operator may have swallowed the false or set
        // another error since; this brings the real reason back into error.
        if (IsGivenUp())
            return Fail(given_up_);
        if (!goes_on)
            return error == Error::None;
    }
    return true;
}

// Only here, between two objects of the file, does no operator hold anything.
void Context::CollectGarbage()
{
    // These are the roots: a heap object that can't be reached from one of them is lost, so a new
    // field that keeps one between two objects of the file belongs in this list.
    std::vector<Composite*> held = {standard.system,       standard.global,    standard.user,     standard.error,
                                    standard.illustrator,  standard.internal,  standard.halftone, standard.page_device,
                                    standard.global_fonts, standard.categories};
    held.insert(held.end(), dictionaries.begin(), dictionaries.end());
    for (const Object& operand : operands)
        operand.ListIn(held);
    for (const GraphicsState& state : states)
        held.push_back(state.color_space);
    if (standard_encoding)
        held.push_back(standard_encoding);
    heap.Collect(std::move(held));
}

// Sections

bool Context::HandleStructuredComment(CommentCode code)
{
    using enum CommentCode;
    // Just the innermost section is compared: while a Page is the innermost, an EndSetup reaches
    // the default below and changes nothing.
    if (!sections_.empty() && code == sections_.back().end) {
        sections_.pop_back();
        return true;
    }
    switch (code) {
    case BeginProlog: sections_.push_back({EndProlog, true}); break;
    case BeginResource: sections_.push_back({EndResource, true}); break;
    case BeginSetup: sections_.push_back({EndSetup, true}); break;
    case BeginPageSetup: sections_.push_back({EndPageSetup, true}); break;
    case BeginDefaults: sections_.push_back({EndDefaults, true}); break;
    case Page: sections_.push_back({PageTrailer, false}); break;
    case BeginLayer: sections_.push_back({EndLayer, false}); break;
    case Trailer: running = false; break;
    case IncludeResource:
        if (const auto words = scanner.GetCommentArguments(); words.size() > 1 && words[0] == "procset")
            dictionaries.push_back(heap.Make<Dict>(words[1]));
        break;
    case BeginBinary: {
        const std::optional<BinarySection> section = scanner.ReadBinaryData();
        return section && DecodeBinarySection(*this, *section);
    }
    // What lies between is read but not executed. Without the end comment SkipTo gives false at
    // the end of the input, which RunLoop takes for the end of the program if no error was set
    // before.
    case BeginRaster: return SkipTo({EndRaster});
    case BeginNonPrinting: return SkipTo({EndNonPrinting});
    case BeginPalette: return SkipTo({EndPalette});
    default: break;
    }
    return true;
}

bool Context::SkipTo(std::initializer_list<CommentCode> ends)
{
    while (!scanner.IsAtEnd() && Spend(1)) {
        const std::optional<Object> object = scanner.NextToken();
        if (object && std::ranges::find(ends, CodeOf(*object)) != ends.end())
            return true;
    }
    return false;
}

// What prepares the pages may fail without costing the drawing.
bool Context::Recover()
{
    if (sections_.empty() || !sections_.back().recovers)
        return false;
    // SkipTo reads past the closing comment, so the section is closed here. After a failure in the
    // prolog the setup is skipped too, since EndProlog isn't one of the places to stop.
    sections_.pop_back();
    return SkipTo({CommentCode::EndSetup, CommentCode::EndPageSetup, CommentCode::Eof});
}

// Limits

bool Context::Fail(Error code)
{
    error = code;
    // Relies on the order of Error: the codes up to Undefined count as gaps, while Quit, Exit,
    // Stop and those after them don't.
    has_gaps |= code <= Error::Undefined;
    return false;
}

bool Context::GiveUp(Error code)
{
    // The first reason is kept. Zero steps to the next check sends the following Spend into
    // CheckLimits, which then refuses.
    if (!IsGivenUp())
        given_up_ = code;
    steps_to_check_ = 0;
    return false;
}

bool Context::Spend(size_t steps)
{
    limits_.steps -= static_cast<int64_t>(steps);
    steps_to_check_ -= static_cast<int64_t>(steps);
    // The full check is due about once in 1000 steps, with the heap compared in between as well.
    // The count begins at 0, so the first call checks everything.
    return (steps_to_check_ > 0 && heap.Bytes() <= limits_.bytes) || CheckLimits();
}

bool Context::CheckLimits()
{
    if (IsGivenUp())
        return false;
    if (limits_.steps < 0 || heap.Bytes() > limits_.bytes || operands.size() > MostOperands ||
        dictionaries.size() > MostDictionaries || states.size() > MostStates ||
        State().saved_nodes + State().path.nodes.size() > 2 * MostPathNodes ||
        State().path.nodes.size() > MostPathNodes)
        return GiveUp(Error::Endless);
    if (IsCancelled())
        return GiveUp(Error::Cancelled);
    steps_to_check_ = StepsBetweenChecks;
    return true;
}

// Executing

bool Context::ExecuteObject(Object object)
{
    if (!Spend(1))
        return false;
    switch (object.kind) {
    case Kind::Name:
        // An executable name without a value falls out of the switch and is pushed. Execute takes
        // a copy of the value, so the program may redefine the name while its old value runs.
        if (const Object* value = object.own.executable ? Find(object.name) : nullptr)
            return Execute(*value);
        break;
    case Kind::Operator:
        if (object.own.executable)
            return object.action->execute(*this);
        break;
    case Kind::Mark:
        if (object.bracket == Bracket::CloseArray)
            return CloseBracket(Bracket::OpenArray);
        if (object.bracket == Bracket::CloseDict)
            return CloseBracket(Bracket::OpenDict);
        break;
    case Kind::Comment: return true;
    default: break;
    }
    return Push(object);
}

bool Context::Execute(Object value)
{
    if (value.kind == Kind::Mark)
        return true;
    if (value.kind == Kind::GState)
        return Push(Share(*this, value));
    if (value.IsProcedure())
        return ExecuteElements(*value.As<Array>());
    if (value.kind == Kind::String && value.IsExecutable()) { // its bytes aren't scanned
        for (const char byte : value.As<String>()->View())
            Push(int32_t(uint8_t(byte)));
        return Spend(value.Length());
    }
    if (value.kind != Kind::Operator)
        return Push(value);

    // Operators can run each other without a procedure between them.
    const bool done = ++depth_ <= DeepestCalls ? value.action->execute(*this) : GiveUp(Error::Endless);
    --depth_;
    return done;
}

bool Context::ExecuteElements(const Array& procedure)
{
    // An empty procedure costs a step too, so a loop around one still reaches the limit. A
    // procedure that calls itself by name is given up at level 501.
    bool goes_on = ++depth_ <= DeepestCalls ? Spend(1) : GiveUp(Error::Endless);
    for (size_t i = 0; goes_on && i < procedure.elements.size(); ++i)
        goes_on = ExecuteObject(procedure.elements[i]);
    --depth_;
    return goes_on;
}

bool Context::CloseBracket(Bracket opening)
{
    // Looks from the top for the nearest matching mark. base() points behind the mark it found:
    // from 7 [ 1 2 the elements are 1 and 2, the erasure below starts one earlier, at the mark,
    // and 7 stays.
    const auto mark = std::find_if(operands.rbegin(), operands.rend(), [&](const Object& operand) {
        return operand.kind == Kind::Mark && operand.bracket == opening;
    });
    if (mark == operands.rend()) {
        operands.clear();
        return Fail(Error::WrongKind);
    }
    std::vector<Object> elements(mark.base(), operands.end());
    operands.erase(mark.base() - 1, operands.end());
    if (opening == Bracket::OpenArray)
        return Push(NewArray(std::move(elements)));
    Dict* dict = heap.Make<Dict>("D");
    // An odd element at the end has no value and is dropped: << /a 1 /b >> holds just a.
    for (size_t i = 0; i + 1 < elements.size(); i += 2)
        heap.Put(*dict, KeyOf(*this, elements[i]), elements[i + 1]);
    return Push(dict);
}

Array* Context::NewProcedure(std::vector<Object> elements)
{
    Array* procedure = NewArray(std::move(elements));
    procedure->attributes.executable = true;
    return procedure;
}

// Names

Object* Context::FindExactly(Name name, Dict** out_dict)
{
    // A long dictionary stack makes lookups dear, so they cost steps; fewer than eight are free.
    // The result can be ignored, as a run that is given up fails at its next Spend.
    Spend(dictionaries.size() / 8);
    for (auto dict = dictionaries.rbegin(); dict != dictionaries.rend(); ++dict) {
        if (Object* value = (*dict)->Find(name)) {
            if (out_dict)
                *out_dict = *dict;
            return value;
        }
    }
    return nullptr;
}

Object* Context::Find(Name name, Dict** out_dict)
{
    if (Object* value = FindExactly(name, out_dict))
        return value;
    // The full name goes through the dictionaries as well, so s finds a stroke that the program
    // has redefined.
    const std::string_view meant = ResolveAlias(*name);
    return meant.empty() ? nullptr : FindExactly(heap.Intern(meant), out_dict);
}

// Operands

bool Context::Pop(Object& out)
{
    if (operands.empty())
        return Fail(Error::TooFewOperands);
    out = operands.back();
    operands.pop_back();
    return true;
}

bool Context::Pop(Object& out, Kind kind)
{
    return Pop(out) && (out.kind == kind || Fail(Error::WrongKind));
}

bool Context::PopNumber(Object& out)
{
    return Pop(out) && (out.IsNumber() || Fail(Error::WrongKind));
}

bool Context::PopProcedure(Object& out)
{
    return Pop(out) && (out.IsProcedure() || Fail(Error::WrongKind));
}

bool Context::PopNumbers(std::span<double> out)
{
    Object operand;
    // The value is stored in the loop's last part, after the pop: for 3 4 and two places, 4 goes
    // to out[1] and then 3 to out[0]. On failure the places above i are already filled.
    for (size_t i = out.size(); i-- > 0; out[i] = operand.GetReal()) {
        if (!PopNumber(operand))
            return false;
    }
    return true;
}

bool Context::PopReals(std::span<double> out)
{
    Object operand;
    for (size_t i = out.size(); i-- > 0; out[i] = operand.GetReal()) {
        if (!Pop(operand))
            return false;
    }
    return true;
}

bool Context::Discard(int count)
{
    Object operand;
    // With too few operands all of them are lost and the error is set; a negative count gives
    // false and takes nothing.
    while (count > 0 && Pop(operand))
        --count;
    return count == 0;
}

} // namespace postscript
