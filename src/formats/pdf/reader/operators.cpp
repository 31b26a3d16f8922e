// The operators of content streams.
#include "formats/pdf/reader/parser_context.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

namespace vxpdf {

// One entry of the table in FindOperator. Run checks the operands against the kinds and then calls
// run, a lambda without captures, which therefore gets the context as an argument.
struct CVX_PdfParserContext::Operator {
    // One character per operand, equal to a value of its kind: "[?" asks for an array and then
    // anything. An entry without kinds has to check the count itself if it reads operands.
    std::string_view operands; // their kinds; Other stands for any. Without kinds it gets all that there are.
    void (*run)(CVX_PdfParserContext& context, Operands operands);
};

namespace {

Point ToPoint(std::span<const Operand> operands, size_t first = 0)
{
    // The caller makes sure that two operands follow from first on.
    return {operands[first].number, operands[first + 1].number};
}

CVX_Matrix3x3 ToMatrix(std::span<const Operand> m)
{
    // The six numbers fill the first two columns; the third is 0 0 1, and the shift stands in the
    // last row.
    return {m[0].number, m[1].number, 0, m[2].number, m[3].number, 0, m[4].number, m[5].number, 1};
}

int ToInteger(const Operand& operand)
{
    // A cast of a double beyond the range of int is undefined, so it is cut to 2e9 first.
    // Fractions are dropped toward 0: 2.7 gives 2.
    return static_cast<int>(std::clamp(operand.number, -2e9, 2e9));
}

} // namespace

// The table is built at the first call and kept until the program ends, so the pointers handed out
// stay valid. The lambdas stand inside a member function, so they can use whatever this class can.
const CVX_PdfParserContext::Operator* CVX_PdfParserContext::FindOperator(std::string_view keyword)
{
    using C = CVX_PdfParserContext;
    using O = Operands;
    using enum Role;
    // clang-format off
    static const std::unordered_map<std::string_view, Operator> operators = {
        // Paths
        {"m", {"nn", [](C& c, O o) { c.client_.OnMoveTo(c.current_point_ = ToPoint(o)); }}},
        {"l", {"nn", [](C& c, O o) { c.client_.OnLineTo(c.current_point_ = ToPoint(o)); }}},
        {"c", {"nnnnnn", [](C& c, O o) {
            // The end becomes the current point, which v needs as its first control point.
            c.client_.OnCurveTo(ToPoint(o), ToPoint(o, 2), c.current_point_ = ToPoint(o, 4));
        }}},
        {"v", {"nnnn", [](C& c, O o) {
            // exchange hands over the old point and stores the new one. From 0 0, "1 2 3 4 v" has
            // the controls 0 0 and 1 2 and ends at 3 4.
            c.client_.OnCurveTo(std::exchange(c.current_point_, ToPoint(o, 2)), ToPoint(o), ToPoint(o, 2));
        }}},
        {"y", {"nnnn", [](C& c, O o) {
            // The end is also the second control point: "1 2 3 4 y" has the controls 1 2 and 3 4
            // and ends at 3 4.
            c.client_.OnCurveTo(ToPoint(o), ToPoint(o, 2), c.current_point_ = ToPoint(o, 2));
        }}},
        {"re", {"nnnn", [](C& c, O o) {
            // The corner becomes the current point; width and height go on as they are, negative
            // ones too.
            c.client_.OnRectangle(c.current_point_ = ToPoint(o), o[2].number, o[3].number);
        }}},
        {"h", {"", [](C& c, O) { c.client_.OnClosePath(); }}},
        {"W", {"", [](C& c, O) { c.client_.OnClip(false); }}},
        {"W*", {"", [](C& c, O) { c.client_.OnClip(true); }}},

        // Painting
        {"S", {"", [](C& c, O) { c.client_.OnStroke(); }}},
        {"s", {"", [](C& c, O) { c.client_.OnClosePath(); c.client_.OnStroke(); }}},
        {"f", {"", [](C& c, O) { c.client_.OnFill(false); }}},
        {"F", {"", [](C& c, O) { c.client_.OnFill(false); }}},
        {"f*", {"", [](C& c, O) { c.client_.OnFill(true); }}},
        {"B", {"", [](C& c, O) { c.client_.OnFillStroke(false); }}},
        {"B*", {"", [](C& c, O) { c.client_.OnFillStroke(true); }}},
        {"b", {"", [](C& c, O) { c.client_.OnCloseFillStroke(false); }}},
        {"b*", {"", [](C& c, O) { c.client_.OnCloseFillStroke(true); }}},
        {"n", {"", [](C& c, O) { c.client_.OnEndPath(); }}},
        {"sh", {"?", [](C& c, O o) {
            // A shading that can't be read is only reported, and the page goes on.
            if (const CVX_PDFParser_Gradient* shading = c.LoadShading(c.FindResource("Shading", o[0].bytes)))
                c.client_.OnShading(*shading);
            else
                c.client_.OnLeftOut(LeftOut::Patterns);
        }}},
        {"BMC", {"", [](C& c, O o) { c.BeginMarkedContent(o); }}},
        {"BDC", {"", [](C& c, O o) { c.BeginMarkedContent(o); }}},
        {"EMC", {"", [](C& c, O) { c.hidden_depth_ -= c.hidden_depth_ > 0; }}},
        {"Do", {"?", [](C& c, O o) { c.PaintXObject(c.FindResource("XObject", o[0].bytes)); }}},

        // The state
        {"q", {"", [](C& c, O) { c.Save(); }}},
        {"Q", {"", [](C& c, O) { c.Restore(); }}},
        {"cm", {"nnnnnn", [](C& c, O o) { c.client_.OnConcatMatrix(ToMatrix(o)); }}},
        {"w", {"n", [](C& c, O o) { c.client_.OnLineWidth(o[0].number); }}},
        {"d", {"[?", [](C& c, O o) { c.SetDash(o[0]); }}},
        {"J", {"?", [](C& c, O o) { c.client_.OnLineCap(ToInteger(o[0])); }}},
        {"j", {"?", [](C& c, O o) { c.client_.OnLineJoin(ToInteger(o[0])); }}},
        {"M", {"?", [](C& c, O o) { c.client_.OnMiterLimit(o[0].number); }}},
        {"gs", {"?", [](C& c, O o) { c.ApplyExtGState(c.FindResource("ExtGState", o[0].bytes)); }}},
        {"BX", {"", [](C& c, O) { c.client_.OnBeginCompatibility(); }}},
        {"EX", {"", [](C& c, O) { c.client_.OnEndCompatibility(); }}},

        // Colors
        {"CS", {"/", [](C& c, O o) { c.SpaceOf(Stroke) = &c.FindColorSpace(o[0].bytes); }}},
        {"cs", {"/", [](C& c, O o) { c.SpaceOf(Fill) = &c.FindColorSpace(o[0].bytes); }}},
        {"SC", {"", [](C& c, O o) { c.SetColor(Stroke, o, false); }}},
        {"sc", {"", [](C& c, O o) { c.SetColor(Fill, o, false); }}},
        {"SCN", {"", [](C& c, O o) { c.SetColor(Stroke, o, true); }}},
        {"scn", {"", [](C& c, O o) { c.SetColor(Fill, o, true); }}},
        {"G", {"n", [](C& c, O o) { c.SetDeviceColor(Stroke, c.spaces_.gray, o); }}},
        {"g", {"n", [](C& c, O o) { c.SetDeviceColor(Fill, c.spaces_.gray, o); }}},
        {"RG", {"nnn", [](C& c, O o) { c.SetDeviceColor(Stroke, c.spaces_.rgb, o); }}},
        {"rg", {"nnn", [](C& c, O o) { c.SetDeviceColor(Fill, c.spaces_.rgb, o); }}},
        {"K", {"nnnn", [](C& c, O o) { c.SetDeviceColor(Stroke, c.spaces_.cmyk, o); }}},
        {"k", {"nnnn", [](C& c, O o) { c.SetDeviceColor(Fill, c.spaces_.cmyk, o); }}},

        // Texts
        {"BT", {"", [](C& c, O) { c.BeginText(); }}},
        {"ET", {"", [](C& c, O) { c.EndText(); }}},
        {"Tf", {"?n", [](C& c, O o) { c.SetFont(o[0].bytes, o[1].number); }}},
        {"Tc", {"n", [](C& c, O o) { c.Text().character_spacing = o[0].number; }}},
        {"Tw", {"n", [](C& c, O o) { c.Text().word_spacing = o[0].number; }}},
        {"Tz", {"n", [](C& c, O o) { c.Text().horizontal_scaling = ToInteger(o[0]) / 100.0; }}},
        {"TL", {"n", [](C& c, O o) { c.Text().leading = ToInteger(o[0]); }}},
        {"Tr", {"n", [](C& c, O o) { c.Text().render_mode = ToInteger(o[0]); }}},
        {"Td", {"nn", [](C& c, O o) { c.Text().line_position += ToPoint(o); }}},
        {"TD", {"nn", [](C& c, O o) { c.Text().line_position += ToPoint(o); }}},
        {"Tm", {"nnnnnn", [](C& c, O o) { c.Text().matrix = ToMatrix(o); c.Text().line_position = {}; }}},
        {"T*", {"", [](C& c, O) { ++c.Text().line_count; }}},
        {"Tj", {"?", [](C& c, O o) { c.ShowString(o[0]); }}},
        {"TJ", {"?", [](C& c, O o) { c.ShowArray(o[0]); }}},
    };
    // clang-format on
    const auto found = operators.find(keyword);
    // RunContentStream handles ID itself and passes over other keywords that aren't in the table.
    return found == operators.end() ? nullptr : &found->second;
}

// An operator that lacks operands is skipped; one of the wrong kind ends the page.
void CVX_PdfParserContext::Run(const Operator& found, Operands operands)
{
    if (operands.size() < found.operands.size())
        return;
    // The operands nearest to the operator count: "9 1 2 m" moves to 1 2. Entries without kinds
    // keep the whole list.
    if (!found.operands.empty())
        operands = operands.last(found.operands.size());
    // With the check done for all operands first, an operator with a wrong one has no effect at
    // all.
    for (size_t i = 0; i < found.operands.size(); ++i) {
        if (found.operands[i] != Operand::Other && found.operands[i] != operands[i].kind) {
            // RunContentStream stops at this, and RunPage returns false.
            status_ = Status::Failed;
            return;
        }
    }
    // For entries with kinds the count fits now, so they index the operands without checks.
    found.run(*this, operands);
}

} // namespace vxpdf
