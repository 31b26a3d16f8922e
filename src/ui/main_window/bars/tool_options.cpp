/*
 * Shows the panel of options that belongs to the current tool. A table links tools to a dialog
 * template and a function that adds the controls; the bar builds a panel when its tool is first
 * chosen and keeps it for later. Some panels edit the preferences, those for arched and path texts
 * edit the selection, and others run commands or set the zoom. The watch brings in changes of
 * tool, selection, units, zoom and so on, whereupon the bar switches panels if need be and
 * refreshes the current one. The controls' functions hold references to preferences, workspace and
 * panel, which must outlive them.
 */
#include "ui/main_window/bars/tool_options.h"

#include "document/text/text.h"
#include "foundation/settings/preferences.h"
#include "resources/dialogs/tool_options.h"
#include "resources/icons.h"
#include "resources/strings/bars.h"
#include "resources/strings/main_window.h"
#include "ui/canvas/control_mat.h"
#include "ui/command_ids.h"
#include "ui/main_window/bars/option_section.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/edit_scope.h"
#include "ui/workspace/lengths.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

using Section = CVX_VornFooterSectionUI;
using Shown = Section::Shown;

// ---- Settings of the preferences ----

template<class Value>
Section::Getter Get(const Value& setting)
{
    // Holds a reference and not the value, so each refresh reads what the setting is now.
    return [&setting] { return static_cast<double>(setting); };
}

void ApplyOptions(const Section& section) // a shape tool makes its last shape anew
{
    section.GetWorkspace().GetMatUI().GetCurrentTool().OnOptionsChanged();
}

using Rule = std::function<std::optional<double>(double typed)>; // what is stored; nothing when it is refused

std::optional<double> Any(double value)
{
    return value;
}

std::optional<double> Positive(double value)
{
    return value > 0 ? std::optional(value) : std::nullopt;
}

std::optional<double> NotNegative(double value)
{
    return value >= 0 ? std::optional(value) : std::nullopt;
}

Rule Within(double minimum, double maximum)
{
    // Corrects instead of refusing: Within(1, 50) turns 70 into 50, where Positive would drop a
    // wrong number and leave the setting as it was.
    return [=](double value) { return std::clamp(value, minimum, maximum); };
}

template<class Value>
void AddSetting(Section& section, const Section::Box& box, Value& setting, const Rule& rule)
{
    // The number arrives already divided by the box's factor, so a rule works on inches and
    // fractions and not on what is shown. For a star's inner radius, 150 % arrives as 1.5,
    // Within(0, 1) makes it 1, and the refresh after storing shows 100. When the rule returns
    // nothing, that same refresh brings back the old value.
    section.AddBox(box, Get(setting), [&section, &setting, rule](double typed) {
        if (const std::optional<double> value = rule(typed)) {
            setting = static_cast<Value>(*value);
            ApplyOptions(section);
        }
    });
}

template<class Value>
void AddChoice(Section& section, std::initializer_list<TextId> string_ids, Value& setting)
{
    using enum dialog::arrow_options::Item;
    // The list's id is taken from one template but serves the arrow, eyedropper and eraser panels
    // alike, so the lists in their templates must share it. The texts must stand in the order of
    // the setting's values, since the index is cast straight to the setting's type.
    section.AddList(List, string_ids, Get(setting), [&section, &setting](double index) {
        setting = static_cast<Value>(static_cast<int>(index));
        section.GetWorkspace().RedrawOverlays();
    });
}

Section::Box SizeBox(ItemId item)
{
    // The limits and the step bind only the arrows, in the project's unit; a typed number is
    // judged by the rule or setter of its box.
    return {item, Shown::Length, 3, 0.1, 99999, 0.25};
}

// ---- Selecting and viewing ----

void SetUpArrow(Section& section)
{
    AddChoice(section, {text::Basic, text::Advanced}, GetPreferences().grip_mode);
}

// One row serves two panels, whose templates have their own button ids: in the node tool's panel
// the button runs the command, in the pen's it hands the mode to the canvas.
struct NodeKind {
    NodeMode mode;
    ItemId command;
    IconId icon;
    TextId tooltip;
    ItemId node_tool_button, pen_button;
};
constexpr NodeKind node_kinds[] = {
    {NodeMode::Corner, command::ConvertNodeToCorner, icon::NodeCorner, text::ConvertNodeToCornerTip,
     dialog::node_options::Corner, dialog::draw_options::Corner},
    {NodeMode::Cusp, command::ConvertNodeToCusp, icon::NodeCusp, text::ConvertNodeToCuspTip, dialog::node_options::Cusp,
     dialog::draw_options::Cusp},
    {NodeMode::Smooth, command::ConvertNodeToSmooth, icon::NodeSmooth, text::ConvertNodeToSmoothTip,
     dialog::node_options::Smooth, dialog::draw_options::Smooth},
    {NodeMode::Symmetric, command::ConvertNodeToSymmetric, icon::NodeSymmetric, text::ConvertNodeToSymmetricTip,
     dialog::node_options::Symmetric, dialog::draw_options::Symmetric},
};

void AddCommandButton(Section& section, ItemId item, IconId icon, TextId tooltip, ItemId id)
{
    section.AddButton(item, icon, tooltip, [&section, id] { section.GetWorkspace().RunCommand(id); });
}

void SetUpArrowNode(Section& section)
{
    for (const NodeKind& kind : node_kinds)
        AddCommandButton(section, kind.node_tool_button, kind.icon, kind.tooltip, kind.command);
}

void SetUpZoom(Section& section)
{
    using enum dialog::zoom_options::Item;
    AddCommandButton(section, In, icon::ZoomIn, text::ZoomIn, command::ZoomIn);
    AddCommandButton(section, Out, icon::ZoomOut, text::ZoomOut, command::ZoomOut);
    AddCommandButton(section, ToSelection, icon::ZoomSelection, text::ZoomSelection, command::ZoomSelection);
    AddCommandButton(section, ToFit, icon::FitToWindow, text::FitToWindow, command::FitToWindow);
    // Slider and box share these two functions, and a change of either refreshes the whole panel,
    // so they stay in step. Both work in percent, whereas ZoomTo takes a factor: 250 becomes 2.5.
    const auto get = [&section] { return section.GetZoomPercent(); };
    const auto set = [&section](double percent) { section.ZoomTo(percent / 100); };
    section.AddSlider(Slider, 10, 1000, get, set);
    section.AddBox({Percent, Shown::Zoom, 0, 10, 1000, 10}, get, set);
}

void SetUpEyeDropper(Section& section)
{
    AddChoice(section, {text::FillAndStroke, text::Fill, text::Stroke}, GetPreferences().dropper_sample);
}

using enum dialog::ruler_options::Item;

// ---- Drawing ----

void SetUpDraw(Section& section)
{
    for (const NodeKind& kind : node_kinds) {
        // The reference to kind stays valid after the loop, as it names an element of a constant
        // array that lives as long as the program.
        section.AddButton(kind.pen_button, kind.icon, kind.tooltip,
                          [&section, &kind] { section.GetWorkspace().GetMatUI().ApplyNodeKind(kind.mode); });
    }
}

void SetUpFreehand(Section& section)
{
    using enum dialog::freehand_options::Item;
    // The arrows stop at 100, but a larger number can be typed, up to a million.
    AddSetting(section, {Smoothing, Shown::Number, 0, 0, 100, 1}, GetPreferences().freehand_smooth, Within(0, 1e6));
}

void SetUpBrush(Section& section)
{
    using enum dialog::brush_options::Item;
    AddSetting(section, SizeBox(Size), GetPreferences().brush_thick, Positive);
}

void SetUpErase(Section& section)
{
    using enum dialog::eraser_options::Item;
    CVX_VornPreferences& preferences = GetPreferences();
    AddChoice(section, {text::Circle, text::Square}, preferences.erase_shape);
    AddSetting(section, SizeBox(Size), preferences.erase_thick, Positive);
    // No function is given for a change, so these two boxes only store their setting and do not
    // call the tool.
    section.AddCheckBox(KeepClosed, preferences.erase_keep_closed);
    section.AddCheckBox(Inverse, preferences.erase_inverse);
}

void SetUpStencilBridge(Section& section)
{
    using enum dialog::stencil_bridge_options::Item;
    AddSetting(section, SizeBox(Width), GetPreferences().stencil_width, Any);
    section.AddCheckBox(Negative, GetPreferences().stencil_neg);
}

void SetUpCrop(Section& section)
{
    using enum dialog::crop_options::Item;
    section.AddCheckBox(SelectionOnly, GetPreferences().crop_selection);
}

// ---- Shapes ----

constexpr int most_repeats = 50; // corners, points and turns

void SetUpRoundRect(Section& section)
{
    using enum dialog::rounded_rectangle_options::Item;
    AddSetting(section, {Radius, Shown::Length, 3, 0.01, 100, 0.1}, GetPreferences().shape_rrect_radius, Any);
}

void SetUpPolygon(Section& section)
{
    using enum dialog::polygon_options::Item;
    AddSetting(section, {Corners, Shown::Number, 0, 1, most_repeats, 1}, GetPreferences().shape_poly_corners,
               Within(1, most_repeats));
}

void SetUpStar(Section& section)
{
    using enum dialog::star_options::Item;
    // A reference to the preference itself. The closures below catch it by reference and still
    // reach the preference after this function has returned; a plain local variable caught that
    // way would be gone.
    double& radius = GetPreferences().shape_star_radius;
    AddSetting(section, {Points, Shown::Number, 0, 1, most_repeats, 1}, GetPreferences().shape_star_pts,
               Within(1, most_repeats));
    AddSetting(section, {InnerRadius, Shown::Fraction, 2, 1, 100, 1}, radius, Within(0, 1));
    // The box converts its percent by the factor of Shown::Fraction, but a slider has no factor,
    // so it is done here: position 40 stores 0.4, and the box then shows 40.
    const auto set = [&](double percent) {
        radius = percent / 100;
        ApplyOptions(section);
    };
    section.AddSlider(
        Slider, 0, 100, [&] { return radius * 100; }, set);
}

void SetUpSpiral(Section& section)
{
    using enum dialog::spiral_options::Item;
    CVX_VornPreferences& preferences = GetPreferences();
    // Zero and less are refused, while other numbers are brought into range: 0.5 becomes 1 and 80
    // becomes 50.
    AddSetting(section, {Turns, Shown::Number, 2, 1, most_repeats, 1}, preferences.spiral_turns,
               [](double turns) { return turns > 0 ? Within(1, most_repeats)(turns) : std::nullopt; });
    AddSetting(section, {Divergence, Shown::Number, 2, 0.1, 100, 0.1}, preferences.spiral_divergence, Positive);
    AddSetting(section, {InnerRadius, Shown::Length, 3, 0, 100, 0.1}, preferences.spiral_inner_radius, NotNegative);
    // The check box stores its state before it calls this, so the tool sees the new direction.
    section.AddCheckBox(Clockwise, preferences.spiral_clockwise, [&section] { ApplyOptions(section); });
}

// ---- Texts: these edit the selection ----

const CVX_VornObjectGroupTextArch* FindArchText(const CVX_VornWorkspaceUI& workspace)
{
    // The selection may be null, and then the panel falls back on its defaults.
    if (const CVX_VornSelection* selection = workspace.GetSelection()) {
        for (const CVX_VornObject* object : selection->Objects()) {
            // The first arched text speaks for all: its values are shown, while an edit is handed
            // to the selection as a whole.
            if (const auto* text = dynamic_cast<const CVX_VornObjectGroupTextArch*>(object))
                return text;
        }
    }
    return nullptr;
}

void SetUpTextArch(Section& section)
{
    using enum dialog::arched_text_options::Item;
    // A reference, so the closures may catch it by reference and outlive this function.
    CVX_VornWorkspaceUI& workspace = section.GetWorkspace();

    const auto get_radius = [&] {
        return FindArchText(workspace) ? FindArchText(workspace)->radius : DefaultArchRadius;
    };
    section.AddBox(SizeBox(Radius), get_radius, [&](double radius) {
        // Returning without a change is enough to refuse, because the panel is refreshed after
        // each store.
        if (radius <= 0)
            return;
        if (EditScope edit{workspace, text::ArchRadius, Record::Items})
            edit.Selection().SetArchTextRadius(radius, edit.Undo());
        // Set even when no selection could be edited; the box shows this default as long as no
        // arched text is selected.
        DefaultArchRadius = radius;
    });

    const auto get_angle = [&] { return FindArchText(workspace) ? FindArchText(workspace)->angle : 0; };
    section.AddBox({Angle, Shown::Number, 0, -360, 360, 15}, get_angle, [&](double angle) {
        // The remainder keeps the sign and holds a very large number within the range of the
        // integer: 7250 becomes 50 and -3700 becomes -100. The angle has no default, so without an
        // arched text the box shows 0.
        if (EditScope edit{workspace, text::ArchAngle, Record::Items})
            edit.Selection().SetArchTextAngle(static_cast<int32_t>(std::fmod(angle, 3600)), edit.Undo());
    });

    const auto get_position = [&] {
        const CVX_VornObjectGroupTextArch* text = FindArchText(workspace);
        const ArchPlacement placement = text ? text->placement : DefaultArchPlacement;
        // The list has only two entries, so InsideTop is shown as Inside. The truth value serves
        // as the index: 0 is Outside, 1 is Inside.
        return placement == ArchPlacement::Inside || placement == ArchPlacement::InsideTop;
    };
    section.AddList(List, {text::Outside, text::Inside}, get_position, [&](double index) {
        // Set ahead of the edit, which passes it on to the selection.
        DefaultArchPlacement = index == 0 ? ArchPlacement::Outside : ArchPlacement::Inside;
        if (EditScope edit{workspace, text::ArchTextPosition, Record::Items})
            edit.Selection().SetArchTextPosition(DefaultArchPlacement, edit.Undo());
    });
}

void SetUpTextPath(Section& section)
{
    using enum dialog::path_text_options::Item;
    CVX_VornWorkspaceUI& workspace = section.GetWorkspace();
    const auto get = [&] {
        // The text keeps its offset in internal units while the box counts in inches, so it is
        // divided here and multiplied again when stored.
        return workspace.GetSelection() ? workspace.GetSelection()->GetTextPathOffset() / InternalUnitsFactor : 0;
    };
    section.AddBox({Offset, Shown::Length, 3, 0, 99999, 0.25}, get, [&](double offset) {
        // The scope is a named variable here, since it must still be at hand to be discarded when
        // the selection does not take the offset.
        EditScope edit{workspace, text::TextPathOffset, Record::Items};
        if (!edit || edit.Selection().SetTextPathOffset(offset * InternalUnitsFactor, edit.Undo()))
            return;
        edit.Discard();
        // The message takes the focus from the box, which may make the box report once more; the
        // panel ignores that because it is still storing.
        if (offset < 0) // else there is no such text
            ShowErrorMessageById(workspace, text::InvalidInput, text::PleaseEnterAPositiveValueFor);
    });
}

// SetTool looks a row up by its tool, so the order of the rows is free. A tool without a row gets
// an empty bar. The ruler has a row with a function that adds nothing, because its panel consists
// of labels that ShowMeasurement fills.
struct SectionKind {
    CVX_VornToolType tool;
    DialogId dialog_template;
    void (*set_up)(Section&);
};
constexpr SectionKind section_kinds[] = {
    {CVX_VornToolType::Arrow, dialog::arrow_options::Template, SetUpArrow},
    {CVX_VornToolType::ArrowNode, dialog::node_options::Template, SetUpArrowNode},
    {CVX_VornToolType::Zoom, dialog::zoom_options::Template, SetUpZoom},
    {CVX_VornToolType::Draw, dialog::draw_options::Template, SetUpDraw},
    {CVX_VornToolType::DrawFreehand, dialog::freehand_options::Template, SetUpFreehand},
    {CVX_VornToolType::DrawBrush, dialog::brush_options::Template, SetUpBrush},
    {CVX_VornToolType::Erase, dialog::eraser_options::Template, SetUpErase},
    {CVX_VornToolType::EyeDropper, dialog::eyedropper_options::Template, SetUpEyeDropper},
    {CVX_VornToolType::Ruler, dialog::ruler_options::Template, [](Section&) {}},
    {CVX_VornToolType::ShapeRectRounded, dialog::rounded_rectangle_options::Template, SetUpRoundRect},
    {CVX_VornToolType::ShapeStar, dialog::star_options::Template, SetUpStar},
    {CVX_VornToolType::ShapePolygon, dialog::polygon_options::Template, SetUpPolygon},
    {CVX_VornToolType::ShapeSpiral, dialog::spiral_options::Template, SetUpSpiral},
    {CVX_VornToolType::StencilBridge, dialog::stencil_bridge_options::Template, SetUpStencilBridge},
    {CVX_VornToolType::Crop, dialog::crop_options::Template, SetUpCrop},
    {CVX_VornToolType::TextArch, dialog::arched_text_options::Template, SetUpTextArch},
    {CVX_VornToolType::TextPath, dialog::path_text_options::Template, SetUpTextPath},
};

} // namespace

// ---- The bar ----

CVX_VornFooterUI::CVX_VornFooterUI(CVX_VornWorkspaceUI& workspace)
    : Bar(workspace, theme::ToolOptionsGround),
      watch_(workspace,
             Change::Tool | Change::Selection | Change::Objects | Change::Units | Change::Zoom | Change::Preferences,
             [this](Changes) { ShowCurrentOptions(); })
{
    // The canvas keeps a function that points to this bar, so the destructor has to take it away
    // again. Setting it replaces whatever function was there.
    workspace.GetMatUI().on_measurement = [this](Point from, Point to) { ShowMeasurement(from, to); };
}

CVX_VornFooterUI::~CVX_VornFooterUI()
{
    workspace_.GetMatUI().on_measurement = {};
}

CVX_Dialog* CVX_VornFooterUI::GetCurrentSection() const
{
    return current_;
}

void CVX_VornFooterUI::ShowCurrentOptions()
{
    // The panel is switched first, so that the refresh reaches the new tool's controls and not
    // those of the old one.
    SetTool(workspace_.GetToolType());
    DataToControls();
}

void CVX_VornFooterUI::DataToControls()
{
    if (current_)
        current_->DataToControls();
}

void CVX_VornFooterUI::SetTool(CVX_VornToolType tool)
{
    if (tool == CVX_VornToolType::ZoomOut) // two sides of one tool
        tool = CVX_VornToolType::Zoom;
    // The watch also calls for changes of selection or zoom. With the same tool this returns at
    // once, so the panel stays in place and keeps its focus.
    if (std::exchange(tool_, tool) == tool)
        return;
    // By now tool_ and current_ are both changed. Should a box store its value as it loses the
    // focus below, a nested call for the new tool returns at the test above and finds no panel to
    // refresh.
    if (Section* old = std::exchange(current_, nullptr)) {
        // A panel about to be taken out must not keep the keyboard, so the canvas gets it.
        if (old->HoldsFocus())
            FocusCanvas();
        old->Unembed();
    }
    const auto kind = std::ranges::find(section_kinds, tool, &SectionKind::tool);
    if (kind == std::end(section_kinds))
        return;
    // The first access creates an empty entry, which is filled once; after that the tool finds its
    // panel as it was left.
    std::unique_ptr<Section>& section = sections_[tool];
    if (!section) {
        section = std::make_unique<Section>(workspace_);
        // The window comes before the set-up, because the controls are attached to its items.
        section->CreateChild(kind->dialog_template, nullptr, *this, false);
        kind->set_up(*section);
    }
    // The panel is kept between uses, so without this it would still show the last measurement
    // when the ruler is chosen again.
    if (tool == CVX_VornToolType::Ruler) {
        for (const ItemId label : {RulerStart, RulerSize, RulerDistance, RulerAngle})
            section->Item(label).SetText({});
    }
    current_ = section.get();
    EmbedChild(*current_);
}

void CVX_VornFooterUI::OnSize(int width, int height)
{
    if (current_)
        current_->SetRect({0, 0, width, height});
    Bar::OnSize(width, height);
}

void CVX_VornFooterUI::ShowMeasurement(Point from, Point to)
{
    // The labels exist only in the ruler's panel, which is the current one while tool_ is Ruler.
    if (tool_ != CVX_VornToolType::Ruler)
        return;
    const MatUnits units = workspace_.GetUnits();
    const wchar_t* suffix = units == MatUnits::Millimeters ? L"mm" : units == MatUnits::Centimeters ? L"cm" : L"in.";
    // Both points are scaled from inches to the project's units before anything is worked out, so
    // the texts below need no further conversion.
    const Point start = from * UnitFactor(units), span = (to - from) * UnitFactor(units);
    const auto show = [this](ItemId label, const std::wstring& text) { current_->Item(label).SetText(text); };
    show(RulerStart, Format(L"%.2f, %.2f %s", start.x, start.y, suffix));
    // The size drops the signs, but the angle further down needs them to tell the direction.
    show(RulerSize, Format(L"%.2f x %.2f %s", std::abs(span.x), std::abs(span.y), suffix));
    show(RulerDistance, Format(L"%.2f %s", std::hypot(span.x, span.y), suffix));
    // The angle runs from -180 to 180 degrees; a span of 1 by 1 gives 45.00, and no span at all
    // gives 0.
    show(RulerAngle, Format(L"%.2f", std::atan2(span.y, span.x) * 180 / std::numbers::pi));
}
