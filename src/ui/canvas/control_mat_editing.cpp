// What the canvas does itself: selecting by look, the caret, and the edits of chosen nodes.
#include "document/objects/object_tree.h"
#include "document/text/text.h"
#include "imaging/graphics_context.h"
#include "platform/drawing/theme.h"
#include "resources/strings/tools.h"
#include "ui/canvas/control_mat.h"
#include "ui/canvas/overlays.h"

namespace {

constexpr UINT BlinkMilliseconds = 400;

} // namespace

// ---- Selecting ----

int CVX_VornControlMatUI::CountSelected() const
{
    const CVX_VornSelection* selection = workspace_.GetSelection();
    if (!selection)
        return 0;
    int count = 0;
    for (const CVX_VornObject* object : selection->Objects())
        count += object->GetType() == CVX_VornObjectType::Folder ? object->CountObjects() : 1;
    return count;
}

const std::optional<Bounds>& CVX_VornControlMatUI::GetSelectionFrame() const
{
    if (!std::exchange(selection_frame_known_, true)) {
        const Bounds bounds = CountSelected() > 0 ? workspace_.GetSelection()->GetBounds() : Bounds();
        selection_frame_ = bounds == Bounds() ? std::nullopt : std::optional(bounds); // none around an emptied text
    }
    return selection_frame_;
}

void CVX_VornControlMatUI::DeselectAll()
{
    if (CVX_VornSelection* selection = workspace_.GetSelection())
        selection->Clear();
    workspace_.UpdateTextObjects();
}

// ---- The caret ----

void CVX_VornControlMatUI::BeginTextEditing()
{
    UpdateSelectionRect();
    if (IsTextTool(tool_type_)) {
        SetCursorKind(CVX_VornCursorKind::OverText);
        SetBlinkTimer(true);
    }
}

void CVX_VornControlMatUI::UpdateSelectionRect()
{
    const CVX_VornSelection* selection = workspace_.GetSelection();
    if (CVX_VornObjectGroupText* text = selection ? selection->GetSingleText() : nullptr) {
        const auto [from, to] = text->GetCaretLine();
        SetSelectionRect(from, to);
    }
}

void CVX_VornControlMatUI::SetSelectionRect(Point from, Point to)
{
    if (caret_ == std::pair(from, to))
        return;
    ShowCaret(false);
    caret_ = {from, to};
    if (!composition_.empty())
        RecomposeAll(); // it goes with the caret
    if (caret_blinks_)
        SetBlinkTimer(true); // one that has just moved is seen at once
}

void CVX_VornControlMatUI::ShowCaret(bool shown)
{
    if (std::exchange(caret_shown_, shown) != shown)
        Recompose(view_.GetPixelsOf(Bounds::Of(caret_.first, caret_.second), 8));
}

void CVX_VornControlMatUI::SetBlinkTimer(bool on)
{
    CVX_VornPage* page = workspace_.GetCurrentPage();
    const bool has_blinked = std::exchange(caret_blinks_, on && page);
    if (has_blinked != caret_blinks_ && !composition_.empty())
        RecomposeAll();
    if (page)
        page->caret_active = on;
    ShowCaret(caret_blinks_);
    if (!caret_blinks_) {
        blink_timer_.Stop();
        return;
    }
    blink_timer_.Repeat(BlinkMilliseconds);
    SetCaretPlace(view_.GetPixelsOf(Bounds::Of(caret_.first, caret_.second), 0));
}

void CVX_VornControlMatUI::BlinkCaret()
{
    const CVX_VornPage* page = workspace_.GetCurrentPage();
    if (page && page->caret_active)
        ShowCaret(!caret_shown_);
    else
        SetBlinkTimer(false);
}

void CVX_VornControlMatUI::DrawCaret(CVX_GraphicsContext& context) const
{
    if (!caret_shown_)
        return;
    cairo_t* cairo = context.Cairo();
    context.Save();
    for (const Point end : {caret_.first, caret_.second}) {
        const Point pixel = DocumentToScreen(end / InternalUnitsFactor);
        context.LineTo({std::round(pixel.x), std::round(pixel.y)});
    }
    cairo_set_line_width(cairo, 2);
    cairo_set_line_cap(cairo, CAIRO_LINE_CAP_SQUARE);
    cairo_set_operator(cairo, CAIRO_OPERATOR_DIFFERENCE); // inverts, to be seen on every color
    context.SetSourceRgb(0xFFFFFF);
    context.Stroke();
    context.Restore();
}

void CVX_VornControlMatUI::OnComposition(const std::wstring& text, int)
{
    composition_ = text;
    RecomposeAll();
}

// In the window's own font, underlined, on a label at the foot of the caret
void CVX_VornControlMatUI::DrawComposition(CVX_GraphicsContext& context) const
{
    if (composition_.empty() || !caret_blinks_)
        return;
    const HDC dc = overlay::OpenDC(context);
    SelectObject(dc, GetDefaultFont());
    const SIZE size = GetTextExtentPoint32W(dc, composition_);
    const CVX_Rect foot = view_.GetPixelsOf(Bounds::Of(caret_.first), 0);
    const CVX_Rect label = {foot.right + 2, foot.top - size.cy - 2, foot.right + size.cx + 8, foot.top + 2};
    theme::FillArea(dc, label, theme::Tip);
    theme::FillArea(dc, {label.left, label.bottom - 1, label.right, label.bottom}, theme::Focus);
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, theme::Text);
    DrawTextW(dc, composition_, label, DT_CENTER | DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX);
    DeleteDC(dc);
}

// ---- Nodes ----

void CVX_VornControlMatUI::DeleteSelectedNodes()
{
    if (!workspace_.GetSelection() || workspace_.GetSelection()->nodes.IsEmpty())
        return;
    EditScope edit(workspace_, text::DeleteNodes, Record::Page);
    CVX_VornSelection& selection = edit.Selection();
    ObjectLinks emptied;
    std::set<CVX_VornSubpath*> contours;
    selection.nodes.PrepareEdit();
    selection.nodes.DeleteSelected(emptied, contours);
    selection.RebuildEffects();

    std::vector<int32_t> ids; // one may take another with it: a path its text
    for (const CVX_VornObject* object : emptied)
        ids.push_back(object->GetId());
    if (!ids.empty())
        selection.Clear();
    for (const int32_t id : ids)
        edit.Page().DeleteObject(FindObjectById(edit.Page().Root(), id), &workspace_.GetFontLibrary(), nullptr);
    selection.ReselectFlaggedNodes(contours);
    edit.Commit();
    if (!ids.empty())
        workspace_.UpdateTextObjects();
}

void CVX_VornControlMatUI::MoveSelectedNodes(double dx, double dy)
{
    if (CVX_VornSelection* selection = workspace_.GetSelection())
        selection->nodes.MoveBy(dx, dy);
    workspace_.NotifyPropertiesSection();
    RedrawOverlays();
}
