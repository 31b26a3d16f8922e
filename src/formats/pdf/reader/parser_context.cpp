/*
 * Runs the content of a page and tells client_ what it sets and paints. RunPage joins the streams
 * of the page, RunContentStream takes them apart, and the operators call back into the methods
 * here. Forms, pattern cells and soft masks come through RunNested, which runs RunContentStream
 * again and afterwards brings back the state. States, resources and open texts are kept as stacks.
 * Spend adds up the work; once status_ leaves Running, the loops end. Forms, fonts, shadings,
 * patterns and inline pictures are kept by identity or address, to be read only once.
 */
#include "formats/pdf/reader/parser_context.h"

#include "formats/pdf/reader/function.h"
#include "formats/pdf/reader/image_xobject.h"
#include "platform/system/cancel.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace vxpdf {

namespace {

// Forms that call forms multiply a small file's work without end. It is counted in bytes of content.
constexpr size_t MostWork = 300 << 20;
// Each nesting costs this much besides its content, so that even empty forms come to an end: 300
// << 20 allows about 1.2 million of them.
constexpr size_t WorkOfNesting = 256, WorkOfShading = 2048;
constexpr size_t MostStates = 10'000;
constexpr int MostCells = 10'000; // of one fill
constexpr unsigned OperatorsBetweenQuestions = 1024;

std::vector<double> ToNumbers(std::span<const Operand> operands)
{
    std::vector<double> numbers;
    numbers.reserve(operands.size());
    for (const Operand& operand : operands) {
        if (operand.kind == Operand::Number)
            numbers.push_back(operand.number);
    }
    return numbers;
}

Bounds GetBox(Value corners)
{
    const auto place = [&](int index) { return corners.At(index).Number().value_or(0); };
    return Bounds::Of({place(0), place(1)}, {place(2), place(3)});
}

// Else it sets something that holds longer.
bool IsDrawing(std::string_view keyword)
{
    static constexpr std::string_view keywords[] = {"m", "l",  "c", "v",  "y", "re", "h", "W",  "W*", "S",  "s",  "f",
                                                    "F", "f*", "B", "B*", "b", "b*", "n", "sh", "Do", "ID", "Tj", "TJ"};
    return std::ranges::find(keywords, keyword) != std::end(keywords);
}

// The first cell that reaches into a part of the axis, and how many do. Those that only touch it don't.
std::pair<double, int> FindCells(double from, double to, double cell_start, double cell_end, double step)
{
    constexpr double touch = 1e-3;
    // Covers 0 and NaN, which would spoil the divisions below: one cell at place 0.
    if (!(step > 0))
        return {0, 1};
    // For 0 to 100 with a cell from 0 to 10 and step 10, first is floor(-1 + 0.001) + 1 = 0 and
    // count is ceil(10 - 0.001) - 0 = 10. Without touch, rounding could add a cell that only meets
    // the edge.
    const double first = std::floor((from - cell_end) / step + touch) + 1;
    const double count = std::ceil((to - cell_start) / step - touch) - first;
    return {first, static_cast<int>(std::clamp<double>(count, 0, MostCells))};
}

} // namespace

int CVX_PdfParserContext::OpenDocument(const CVX_FilePath& file)
{
    return static_cast<int>(Document(file).pages.size());
}

bool CVX_PdfParserContext::RunPage(const CVX_FilePath& file, int page_index)
{
    Document document(file);
    // Points to a local, so document_ is of use only until RunPage returns.
    document_ = &document;
    is_locked_ = document.is_locked;
    if (page_index < 0 || page_index >= std::ssize(document.pages))
        return false;
    const Page& page = document.pages[page_index];
    // The crop box counts if there is one. Missing numbers become 0, surplus ones are dropped.
    std::vector<double> box = (page.crop_box ? page.crop_box : page.media_box).Numbers();
    box.resize(4);
    CVX_Matrix3x3 turn;
    turn.Rotate(page.rotation.Integer()); // clockwise, as its origin is at the bottom
    client_.OnConcatMatrix(turn);
    // The top, which is the larger y, goes second: 0 0 595 842 becomes 0 842 595 0.
    client_.OnPageBox({box[0], box[3], box[2], box[1]});
    resources_ = {page.resources};

    // An operator and its operands may stand in different streams.
    std::string content;
    bool is_whole = true;
    const size_t count = page.contents.IsArray() ? page.contents.Size() : page.contents ? 1 : 0;
    for (size_t i = 0; i < count && is_whole && content.size() <= MostWork; ++i) {
        const auto part = (page.contents.IsArray() ? page.contents.At(i) : page.contents).Stream();
        // The line break keeps the last word of a part from running into the first of the next. A
        // part that can't be read ends the loop; what came before it is still run, but the page
        // counts as failed.
        if ((is_whole = part.has_value()))
            content.append(*part).push_back('\n');
    }
    RunContentStream(content);
    return is_whole && status_ == Status::Running;
}

// Content

void CVX_PdfParserContext::Spend(size_t work)
{
    // Callers go on after this returns, so costly steps look at status_ again. Spend(0) adds
    // nothing and serves to ask whether to cancel.
    if ((work_ += work) > MostWork || IsCancelled())
        Abandon();
}

void CVX_PdfParserContext::RunContentStream(std::string_view content)
{
    // Counted at each run, not at each reading, so a form painted 1000 times costs 1000 times its
    // size.
    Spend(content.size());
    ContentScanner scanner(content);
    std::vector<Operand> operands;
    for (unsigned count = 1; status_ == Status::Running; ++count) {
        const std::string_view keyword = scanner.Next(operands);
        if (keyword.empty())
            return;
        if (hidden_depth_ > 0 && IsDrawing(keyword))
            continue;
        if (const Operator* found = FindOperator(keyword))
            Run(*found, operands);
        else if (keyword == "ID")
            PaintInlinePicture(scanner.GetPicture());
        if (count % OperatorsBetweenQuestions == 0)
            Spend(0);
    }
}

void CVX_PdfParserContext::BeginMarkedContent(Operands operands)
{
    const bool is_on_layer = operands.size() == 2 && operands[0].bytes == "OC";
    // Inside hidden content each further mark counts, whatever it is, so that its EMC doesn't end
    // the hiding too early: a hidden BDC makes 1, a BMC in it 2, and two EMC lead back to 0.
    // Visible marks aren't counted.
    if (hidden_depth_ > 0 || (is_on_layer && document_->IsHidden(FindResource("Properties", operands[1].bytes))))
        ++hidden_depth_;
}

// Nothing that the content sets or saves outlasts it.
void CVX_PdfParserContext::RunNested(std::string_view content, Value resources, const CVX_Matrix3x3& matrix,
                                     const Bounds& box, bool is_transparency_group)
{
    Spend(WorkOfNesting);
    // Each level adds an entry to resources_, so this also ends forms that call themselves.
    if (resources_.size() > DeepestNesting || status_ != Status::Running)
        return;
    const size_t outer_states = states_.size();
    Save();
    client_.OnConcatMatrix(matrix);
    client_.OnBeginForm(box, is_transparency_group);
    // Otherwise a None inside the form would end the mask around it.
    states_.back().has_soft_mask = false; // that goes for the form as a whole
    resources_.push_back(resources);
    // Restore stops at this size, so a surplus Q in the content can't take away states from
    // outside.
    const size_t kept = std::exchange(kept_states_, states_.size());
    // With no text open, colors set in the content go to the client and not into the text outside.
    // The hidden depth starts at 0 in the same way, so unmatched marks stay inside.
    std::vector<CVX_PdfTextObject> texts = std::exchange(texts_, {});
    const int hidden_depth = std::exchange(hidden_depth_, 0);

    RunContentStream(content);

    hidden_depth_ = hidden_depth;
    texts_ = std::move(texts);
    // This has to come before the loop: with the inner value Restore would refuse to drop the last
    // state, and the loop wouldn't end.
    kept_states_ = kept;
    resources_.pop_back();
    while (states_.size() > outer_states)
        Restore();
}

void CVX_PdfParserContext::RunForm(Value form)
{
    // Decoded once. RunNested reads this very string while inner forms add entries, so the
    // elements of forms_ mustn't move.
    const auto [entry, is_new] = forms_.try_emplace(form.Identity());
    if (is_new)
        entry->second = form.Stream().value_or("");
    const CVX_PdfColorSpace* outer_space = SpaceOf(Role::Fill);
    // The color space of the group stands in only where no fill space was chosen; afterwards the
    // old one is put back.
    if (const Value space = form["Group"]["CS"]; space && !outer_space)
        SpaceOf(Role::Fill) = &LoadColorSpace(space);
    RunNested(entry->second, form["Resources"], form["Matrix"].Matrix(), GetBox(form["BBox"]),
              form["Group"]["S"].Name() == "Transparency");
    SpaceOf(Role::Fill) = outer_space;
}

void CVX_PdfParserContext::Tile(const CVX_PdfPattern& pattern, const Bounds& area, const CVX_Matrix3x3& matrix)
{
    const Point step = {std::abs(pattern.x_step), std::abs(pattern.y_step)};
    const auto [left, columns] = FindCells(area.left, area.right, pattern.cell.left, pattern.cell.right, step.x);
    const auto [top, rows] = FindCells(area.top, area.bottom, pattern.cell.top, pattern.cell.bottom, step.y);
    // Both counts are at most 10,000, so their product fits an int. With 0 columns there are 0
    // cells, and the divisions in the loop aren't reached.
    const int cells = std::min(columns * rows, MostCells);
    for (int cell = 0; cell < cells && status_ == Status::Running; ++cell) {
        const Point place = {(left + cell % columns) * step.x, (top + cell / columns) * step.y};
        RunNested(pattern.content, pattern.resources, CVX_Matrix3x3::Product(Translation(place), matrix), pattern.cell);
    }
}

void CVX_PdfParserContext::PaintXObject(Value object)
{
    const std::string subtype = object["Subtype"].Name();
    if (document_->IsHidden(object["OC"]))
        return;
    if (subtype == "Form" && object["BBox"]) {
        RunForm(object);
    } else if (subtype == "Image") {
        PaintPicture(object);
    }
}

void CVX_PdfParserContext::PaintInlinePicture(const InlinePicture& inline_picture)
{
    // The address of the data is the key. The content of forms and patterns is kept, so running it
    // again finds the picture already added.
    const auto [entry, is_new] = pictures_.try_emplace(inline_picture.data.data());
    if (is_new)
        entry->second = document_->AddPicture(inline_picture);
    PaintPicture(entry->second);
}

void CVX_PdfParserContext::PaintPicture(Value picture)
{
    const bool is_stencil = picture["ImageMask"].IsTrue();
    // A stencil takes the current fill color, so an earlier copy may have another color and isn't
    // asked for.
    if (!client_.WantsImages() || (!is_stencil && client_.OnImageAgain(picture.Identity())))
        return;
    const std::optional<CVX_Image> image = is_stencil
                                               ? LoadStencil(picture, states_.back().fill_color)
                                               : LoadImageXObject(picture, LoadColorSpace(picture["ColorSpace"]));
    // A picture of 1000 by 1000 costs 4096 + 1,000,000, one that fails 65,536, since the attempt
    // takes time as well. The check of status_ below is needed because this may end the run.
    Spend(image ? 16 * WorkOfNesting + size_t(image->width) * image->height : 256 * WorkOfNesting);
    if (!image)
        client_.OnLeftOut(LeftOut::Pictures);
    else if (status_ == Status::Running)
        client_.OnImage(*image, picture.Identity());
}

Value CVX_PdfParserContext::FindResource(const char* category, const std::string& name) const
{
    // From the innermost form outward, so a form that lacks a resource finds that of its
    // surroundings.
    for (size_t i = resources_.size(); i-- > 0;) {
        if (const Value found = resources_[i][category][name])
            return found;
    }
    return {};
}

// The state

void CVX_PdfParserContext::Save()
{
    if (states_.size() > MostStates)
        return Abandon();
    states_.push_back(states_.back());
    client_.OnSaveState();
}

void CVX_PdfParserContext::Restore()
{
    // A Q without its q is ignored, and the client hears of no restore without a save.
    if (states_.size() <= kept_states_)
        return;
    states_.pop_back();
    client_.OnRestoreState();
}

void CVX_PdfParserContext::ApplyExtGState(Value dictionary)
{
    static constexpr std::array<std::string_view, 12> blend_modes = {
        "Normal",     "Multiply",  "Screen",    "Overlay",   "Darken",     "Lighten",
        "ColorDodge", "ColorBurn", "HardLight", "SoftLight", "Difference", "Exclusion"};
    if (const std::string name = dictionary["BM"].Name(); !name.empty()) {
        // The place in the list is the number that the client gets: Multiply is 1. An unknown name
        // leaves the mode as it was.
        if (const auto mode = std::ranges::find(blend_modes, name); mode != blend_modes.end())
            states_.back().blend_mode = static_cast<int>(mode - blend_modes.begin());
        client_.OnBlendMode(states_.back().blend_mode);
    }
    if (const std::optional<double> alpha = dictionary["CA"].Number())
        client_.OnStrokeAlpha(*alpha);
    if (const std::optional<double> alpha = dictionary["ca"].Number())
        client_.OnFillAlpha(*alpha);
    if (const std::optional<double> width = dictionary["LW"].Number())
        client_.OnLineWidth(*width);
    if (dictionary["LC"])
        client_.OnLineCap(dictionary["LC"].Integer());
    if (dictionary["LJ"])
        client_.OnLineJoin(dictionary["LJ"].Integer());
    if (const std::optional<double> limit = dictionary["ML"].Number())
        client_.OnMiterLimit(*limit);
    if (const Value dashes = dictionary["D"].At(0); dashes.IsArray())
        client_.OnDash(dashes.Numbers());
    ApplySoftMask(dictionary["SMask"]);
}

void CVX_PdfParserContext::ApplySoftMask(Value mask)
{
    const std::string kind = (mask.IsDictionary() ? mask["S"] : mask).Name();
    const bool begins = kind == "Luminosity" || kind == "Alpha";
    // A new mask replaces the old one, so that is ended first. Kinds other than these three change
    // nothing.
    if ((begins || kind == "None") && std::exchange(states_.back().has_soft_mask, begins))
        client_.OnEndSoftMask();
    if (!begins)
        return;
    const auto transfer = kind == "Alpha" && mask["TR"].IsDictionary() ? CreatePdfFunction(mask["TR"]) : nullptr;
    // Vectors compare element by element, so a transfer that gives 1 for 0 and 0 for 1 counts as
    // inverted. If it fails, both are empty and it doesn't.
    const bool is_inverted = transfer && transfer->Evaluate({{0.0}}) > transfer->Evaluate({{1.0}});
    client_.OnBeginSoftMask(is_inverted       ? SoftMask::ByWhatIsAround
                            : kind == "Alpha" ? SoftMask::ByShape
                                              : SoftMask::ByBrightness);
    RunForm(mask["G"]);
    client_.OnSoftMaskPainted();
}

void CVX_PdfParserContext::SetDash(const Operand& lengths)
{
    client_.OnDash(ToNumbers(lengths.elements));
}

// Colors

const CVX_PdfColorSpace*& CVX_PdfParserContext::SpaceOf(Role role)
{
    // A reference into the top state, so that callers can assign to it; don't keep it across a
    // Save or Restore.
    return role == Role::Fill ? states_.back().fill_space : states_.back().stroke_space;
}

const CVX_PdfColorSpace& CVX_PdfParserContext::FindColorSpace(const std::string& name)
{
    const CVX_PdfColorSpace* built_in = spaces_.FindBuiltIn(name);
    return built_in ? *built_in : spaces_.Load(FindResource("ColorSpace", name));
}

const CVX_PdfColorSpace& CVX_PdfParserContext::LoadColorSpace(Value definition)
{
    return definition.IsArray() ? spaces_.Load(definition) : FindColorSpace(definition.Name());
}

// A text keeps its colors to itself until it ends.
void CVX_PdfParserContext::Report(Role role, const RgbColor& color)
{
    if (!texts_.empty())
        (role == Role::Fill ? Text().fill_color : Text().stroke_color) = color;
    else if (role == Role::Fill)
        client_.OnFillRgb(states_.back().fill_color = color);
    else
        client_.OnStrokeRgb(color);
}

void CVX_PdfParserContext::SetDeviceColor(Role role, const CVX_PdfColorSpace& space, Operands operands)
{
    // The space is set too, so a later sc is read in it.
    SpaceOf(role) = &space;
    Report(role, space.ToRgb(ToNumbers(operands)));
}

void CVX_PdfParserContext::SetColor(Role role, Operands operands, bool with_profile)
{
    const CVX_PdfColorSpace* space = SpaceOf(role);
    const std::vector<double> numbers = ToNumbers(operands);
    if (!space || numbers.size() < space->components)
        return;
    if (space->family != CVX_PdfColorSpace::Family::Pattern) {
        const std::span color = std::span(numbers).last(space->components);
        return Report(role, with_profile ? space->ToRgb(color) : space->ToRgbWithoutProfile(color));
    }
    if (!numbers.empty()) // for cells without colors of their own
        Report(role, space->ToRgb(numbers));
    if (!operands.empty() && operands.back().kind == Operand::Name)
        SetPatternColor(role, operands.back().bytes);
}

void CVX_PdfParserContext::SetPatternColor(Role role, const std::string& name)
{
    const CVX_PdfPattern* pattern = LoadPattern(FindResource("Pattern", name));
    if (pattern && role == Role::Fill) {
        // Otherwise EndText would report the plain color over the pattern.
        Text().fill_color.reset();
        client_.OnFillPattern(*pattern);
    } else if (pattern && pattern->shading && !pattern->shading->stops.empty()) {
        // The middle stop stands for the gradient as a plain color: of 5 stops index 2, of 4 index
        // 1.
        const auto& stops = pattern->shading->stops;
        const CVX_VornColor color = CVX_VornColor::FromColorRef(stops[(stops.size() - 1) / 2].color);
        Report(role, {color.red, color.green, color.blue});
        client_.OnStrokePattern(*pattern);
    } else if (pattern) {
        client_.OnLeftOut(LeftOut::LineGradients);
    }
}

const CVX_PDFParser_Gradient* CVX_PdfParserContext::LoadShading(Value dictionary)
{
    const auto [entry, is_new] = shadings_.try_emplace(dictionary.Identity());
    std::optional<CVX_PDFParser_Gradient>& shading = entry->second;
    if (is_new) {
        // Failures are kept too, as an empty entry, so the cost arises once per dictionary.
        Spend(WorkOfShading);
        if (!shading.emplace().Parse(dictionary, LoadColorSpace(dictionary["ColorSpace"])))
            shading.reset();
    }
    return shading ? &*shading : nullptr;
}

const CVX_PdfPattern* CVX_PdfParserContext::LoadPattern(Value dictionary)
{
    const auto [entry, is_new] = patterns_.try_emplace(dictionary.Identity());
    if (!is_new)
        return entry->second ? &*entry->second : nullptr;

    CVX_PdfPattern pattern;
    pattern.matrix = dictionary["Matrix"].Matrix();
    // Type 2 is a gradient. Anything else must have all seven keys of a cell, or it stays without
    // content and gives null, at later calls too.
    if (dictionary["PatternType"].Integer() == 2) {
        pattern.shading = LoadShading(dictionary["Shading"]);
    } else if (std::ranges::all_of(
                   std::array{"PatternType", "PaintType", "TilingType", "BBox", "XStep", "YStep", "Resources"},
                   [&](const char* key) { return bool(dictionary[key]); })) {
        pattern.content = dictionary.Stream().value_or("");
        pattern.resources = dictionary["Resources"];
        pattern.cell = GetBox(dictionary["BBox"]);
        pattern.x_step = dictionary["XStep"].Number().value_or(0);
        pattern.y_step = dictionary["YStep"].Number().value_or(0);
        Spend(pattern.content.size());
    }
    return pattern.shading || !pattern.content.empty() ? &entry->second.emplace(std::move(pattern)) : nullptr;
}

// Texts

void CVX_PdfParserContext::BeginText()
{
    if (texts_.size() > MostStates)
        return Abandon();
    texts_.emplace_back();
    client_.OnBeginText();
}

void CVX_PdfParserContext::EndText()
{
    if (texts_.empty())
        return;
    const CVX_PdfTextObject text = std::move(texts_.back());
    // Taken off first, or Report would put the colors back into this text. In nested texts they
    // pass to the one around.
    texts_.pop_back();
    if (text.fill_color)
        Report(Role::Fill, *text.fill_color);
    if (text.stroke_color)
        Report(Role::Stroke, *text.stroke_color);
}

void CVX_PdfParserContext::SetFont(const std::string& name, double size)
{
    const Value dictionary = client_.WantsText() && !texts_.empty() ? FindResource("Font", name) : Value();
    if (!dictionary.IsDictionary())
        return;
    const auto [entry, is_new] = fonts_.try_emplace(dictionary.Identity());
    if (is_new)
        entry->second.Load(dictionary);
    // last_font_ outlives the text and helps out in ShowArray, with the size cut to a whole
    // number: 10.5 becomes 10.
    Text().font = last_font_ = &entry->second;
    Text().font_size = size;
    last_font_size_ = static_cast<int>(std::clamp(size, -2e9, 2e9));
}

void CVX_PdfParserContext::ShowString(const Operand& string)
{
    if (texts_.empty() || string.bytes.empty())
        return;
    if (!client_.WantsText())
        return client_.OnLeftOut(LeftOut::Texts);
    Text().text = Text().Decode(string);
    client_.OnShowText(Text());
}

void CVX_PdfParserContext::ShowArray(const Operand& array)
{
    if (texts_.empty() || array.elements.empty())
        return;
    if (!client_.WantsText())
        return client_.OnLeftOut(LeftOut::Texts);
    CVX_PdfTextObject& text = Text();
    // A text without a font takes the last one here; ShowString doesn't do that.
    if (!text.font && last_font_) {
        text.font = last_font_;
        text.font_size = last_font_size_;
    }
    std::wstring characters;
    // The pieces are joined, so the client gets one call for the whole array.
    for (const Operand& element : array.elements)
        characters += text.Decode(element);
    text.SetText(characters);
    client_.OnShowText(text);
}

} // namespace vxpdf
