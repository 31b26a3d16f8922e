// Mouse, keys and fingers on their way to the current tool; the stack of tools; the pop-up menus.
#include "document/objects/drawing.h"
#include "document/text/text.h"
#include "resources/menus.h"
#include "ui/canvas/canvas_pictures.h"
#include "ui/canvas/control_mat.h"
#include "ui/command_ids.h"
#include "ui/toolkit/menu.h"
#include "undo/project_history.h"

namespace {

using Tool = CVX_VornToolType;

CVX_VornCursorKind GetToolCursor(Tool type)
{
    using Kind = CVX_VornCursorKind;
    switch (type) {
    case Tool::Arrow:
    case Tool::Distort:
    case Tool::Crop: return Kind::Select;
    case Tool::ArrowNode: return Kind::Nodes;
    case Tool::Text: return Kind::NewText;
    case Tool::TextVert: return Kind::NewVerticalText;
    case Tool::TextPath: return Kind::NewPathText;
    case Tool::TextArch: return Kind::NewArchText;
    case Tool::Zoom: return Kind::ZoomIn;
    case Tool::ZoomOut: return Kind::ZoomOut;
    case Tool::Hand: return Kind::Hand;
    case Tool::Draw: return Kind::PenStart;
    case Tool::EyeDropper: return Kind::EyeDropper;
    default: return Kind::Cross;
    }
}

std::optional<Tool> FindToolOfLetter(wchar_t letter)
{
    switch (letter) {
    case L'a': return Tool::ArrowNode;
    case L'h': return Tool::Hand;
    case L'p': return Tool::Draw;
    case L't': return Tool::Text;
    case L'v': return Tool::Arrow;
    case L'z': return Tool::Zoom;
    default: return std::nullopt;
    }
}

} // namespace

// Every call of a tool goes through here, so that the canvas knows who is editing.
template<class Call>
void CVX_VornControlMatUI::CallTool(Call call)
{
    if (!workspace_.GetCurrentPage() || preview_)
        return;
    ++tool_calls_;
    call(*current_tool_);
    --tool_calls_;
}

// ---- Tools ----

void CVX_VornControlMatUI::InstallTool(Tool type, std::unique_ptr<CVX_VornToolUI> tool)
{
    if (type == tool_type_)
        current_tool_ = tool.get();
    tools_[type] = std::move(tool);
}

CVX_VornToolUI* CVX_VornControlMatUI::GetTool(Tool type) const
{
    const auto found = tools_.find(type);
    return found != tools_.end() ? found->second.get() : nullptr;
}

Tool CVX_VornControlMatUI::GetBaseToolType() const
{
    return tool_stack_.front();
}

void CVX_VornControlMatUI::SelectTool(Tool type, bool reset_stack)
{
    if (!GetTool(type))
        return;
    LeavePreview();
    FinishDrag();
    if (reset_stack) {
        PopTemporaryTool(); // the tool below finishes its own work
        tool_stack_ = {type};
    }
    if (type != tool_type_)
        CallTool([](CVX_VornToolUI& tool) { tool.OnToolChanged(); });
    tool_type_ = type;
    current_tool_ = GetTool(type);
    if (CVX_VornProject* project = workspace_.GetCurrentProject())
        project->tool_state.tool_type = type;
    SetCursorKind(GetToolCursor(type));
    CallTool([](CVX_VornToolUI& tool) { tool.OnSelected(); });
    RedrawOverlays();
}

bool CVX_VornControlMatUI::SelectTemporaryTool(Tool type)
{
    if (tool_stack_.back() == type || IsDragging())
        return false;
    GetTool(tool_stack_[std::max<size_t>(tool_stack_.size(), 2) - 2])->OnSuspend();
    tool_stack_.push_back(type);
    SelectTool(type, false);
    return true;
}

void CVX_VornControlMatUI::PopTemporaryTool()
{
    if (!HasTemporaryTool() || IsDragging())
        return;
    tool_stack_ = {tool_stack_.front()};
    SelectTool(tool_stack_.front(), false);
    CallTool([](CVX_VornToolUI& tool) { tool.OnResume(); });
}

// Modifier keys don't repeat while they are held, and their release may go to a dialog that they helped to open.
void CVX_VornControlMatUI::FollowModifierKeys()
{
    const Modifiers held = {IsShiftDown(), IsCtrlDown(), IsAltDown()};
    if (held.shift || held.control || held.alt)
        CallTool([&](CVX_VornToolUI& tool) { tool.OnModifierKeys(held); });
    else if (!IsSpaceDown())
        PopTemporaryTool();
}

void CVX_VornControlMatUI::NotifyTools()
{
    if (tool_calls_ > 0)
        return;
    LeavePreview();
    FinishDrag();
    PopTemporaryTool();
    CallTool([](CVX_VornToolUI& tool) { tool.OnToolChanged(); });
    SetBlinkTimer(false);
    RedrawOverlays();
}

void CVX_VornControlMatUI::PrepareForEdit()
{
    if (tool_calls_ > 0)
        return;
    LeavePreview();
    FinishDrag();
    CallTool([&](CVX_VornToolUI&) { GetTool(GetBaseToolType())->OnOutsideEdit(); });
}

void CVX_VornControlMatUI::PrepareForUndo()
{
    if (tool_calls_ > 0)
        return;
    LeavePreview();
    FinishDrag();
    CallTool([&](CVX_VornToolUI&) { GetTool(GetBaseToolType())->OnUndoOrRedo(); });
}

void CVX_VornControlMatUI::SelectAll()
{
    CallTool([&](CVX_VornToolUI&) { GetTool(GetBaseToolType())->SelectAll(); }); // Ctrl has brought a temporary one
}

void CVX_VornControlMatUI::ApplyNodeKind(NodeMode mode)
{
    CallTool([&](CVX_VornToolUI&) { GetTool(Tool::Draw)->ApplyNodeKind(mode); }); // Ctrl may have brought another one
}

// ---- Drags ----

void CVX_VornControlMatUI::BeginDrag(Point at, DragMode mode)
{
    const bool is_settled = pictures_->page.Settle(GetScene()); // what is dragged stays in it where it was
    drag_.mode = mode;
    drag_.start = drag_.current = at;
    drag_.started = false;
    drag_.view_moved = !is_settled;
    SetCapture();
    RecomposeAll();
}

void CVX_VornControlMatUI::DiscardEdit()
{
    if (drag_.edit)
        drag_.edit->Discard();
    drag_.edit.reset();
}

void CVX_VornControlMatUI::EndDrag()
{
    DiscardEdit();
    if (std::exchange(drag_.mode, DragMode::None) == DragMode::None)
        return;
    ReleaseCapture();
    if (std::exchange(drag_.view_moved, false))
        pictures_->page.Redraw();
    RedrawOverlays();
}

// As if the button were released where the pointer is.
void CVX_VornControlMatUI::FinishDrag(UINT keys)
{
    if (drag_.IsOnGuideline())
        DropGuideline();
    else if (IsDragging())
        CallTool([&](CVX_VornToolUI& tool) { tool.OnMouseUp(GetPointer({}, keys)); });
    EndDrag();
}

// ---- Mouse ----

Pointer CVX_VornControlMatUI::GetPointer(POINT offset, UINT keys) const
{
    const POINT pixel = {pointer_.x + offset.x, pointer_.y + offset.y};
    return {pixel, ScreenToDocument(ToPoint(pixel)), keys};
}

double CVX_VornControlMatUI::GetReach() const
{
    constexpr double of_finger = 12; // pixels as well
    return (IsTouched() ? of_finger : ReachInPixels) / view_.zoom;
}

Point CVX_VornControlMatUI::GetHotDocumentPos() const
{
    return GetPointer(GetHotOffset(cursor_kind_), 0).at;
}

// The rulers mark where it is.
void CVX_VornControlMatUI::MovePointer(POINT pixel)
{
    pointer_ = pixel;
    BlitRulersToWindow();
}

void CVX_VornControlMatUI::SetCursorKind(CVX_VornCursorKind kind)
{
    if (std::exchange(cursor_kind_, kind) == kind)
        return;
    if (IsDragging() || IsUnderCursor())
        OnSetCursor();
    BlitRulersToWindow(); // its tip may lie elsewhere
}

bool CVX_VornControlMatUI::OnSetCursor()
{
    const POINT at = GetCursorPos();
    const bool on_ruler = AreRulersShown() && !IsDragging() && std::min(at.x, at.y) < MatView::RulerSize;
    const bool has_tool = workspace_.GetCurrentPage() && !preview_ && !on_ruler;
    SetCursor(LoadCanvasCursor(has_tool ? cursor_kind_ : CVX_VornCursorKind::Arrow));
    return true;
}

void CVX_VornControlMatUI::OnLButtonDown(int x, int y, UINT keys)
{
    FinishDrag();
    MovePointer({x, y});
    if (!workspace_.GetCurrentPage() || preview_)
        return;
    workspace_.SetStatusMessage(L"");
    FollowModifierKeys();
    if (AreRulersShown() && std::min(x, y) <= MatView::RulerSize)
        return PressRuler();
    CallTool([&](CVX_VornToolUI& tool) { tool.OnMouseDown(GetPointer(GetHotOffset(cursor_kind_), keys)); });
}

void CVX_VornControlMatUI::OnLButtonUp(int x, int y, UINT keys)
{
    if (IsDragging() && pointer_ != POINT{x, y})
        OnMouseMove(x, y, keys);
    FinishDrag(keys);
    PopTemporaryTool();
}

void CVX_VornControlMatUI::OnLButtonDblClk(int x, int y, UINT keys)
{
    MovePointer({x, y});
    bool handled = false;
    if (!AreRulersShown() || std::min(x, y) > MatView::RulerSize) {
        FollowModifierKeys();
        CallTool(
            [&](CVX_VornToolUI& tool) { handled = tool.OnDoubleClick(GetPointer(GetHotOffset(cursor_kind_), keys)); });
    }
    if (!handled)
        OnLButtonDown(x, y, keys);
}

void CVX_VornControlMatUI::OnMouseMove(int x, int y, UINT keys)
{
    pointer_ = {x, y};
    if (!workspace_.GetCurrentPage())
        return;
    const Point shown = GetCursorDocumentPos() * GetUnitFactor();
    workspace_.ShowCursorPosition(shown.x, shown.y);
    FollowModifierKeys();
    if (drag_.IsOnGuideline())
        DragGuideline();
    else
        CallTool([&](CVX_VornToolUI& tool) { tool.OnMouseMove(GetPointer({}, keys)); });
    BlitRulersToWindow();
}

void CVX_VornControlMatUI::OnCaptureLost()
{
    if (tool_calls_ == 0)
        FinishDrag();
}

// The wheel alone is the main window's, which scrolls.
bool CVX_VornControlMatUI::OnWheelNotches(int notches, UINT modifiers)
{
    if (modifiers == 0 || modifiers & MOD_SHIFT)
        return false;
    if (notches == 0 || !workspace_.GetCurrentPage())
        return true;
    ZoomAround(GetNextZoom(notches > 0), GetCursorDocumentPos(), pointer_);
    return true;
}

// ---- Keys ----

bool CVX_VornControlMatUI::IsShiftDown()
{
    return GetKeyState(VK_SHIFT) < 0;
}

bool CVX_VornControlMatUI::IsCtrlDown()
{
    return GetKeyState(VK_CONTROL) < 0;
}

bool CVX_VornControlMatUI::IsAltDown()
{
    return GetKeyState(VK_MENU) < 0;
}

bool CVX_VornControlMatUI::IsSpaceDown()
{
    return GetKeyState(VK_SPACE) < 0;
}

bool CVX_VornControlMatUI::OnKeyDown(UINT key)
{
    if (key == VK_ESCAPE && preview_) {
        LeavePreview();
        return true;
    }
    constexpr UINT text_keys[] = {VK_BACK, VK_DELETE, VK_RETURN, VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN, VK_HOME, VK_END};
    const CVX_VornSelection* selection = workspace_.GetSelection();
    const CVX_VornObjectGroupText* text = selection ? selection->GetSingleText() : nullptr;
    if (text && text->editing && IsTextTool(GetBaseToolType()) && std::ranges::count(text_keys, key))
        PopTemporaryTool(); // or Ctrl would make the key delete or move the whole text
    else
        FollowModifierKeys();
    if (key == VK_SPACE) {
        const bool scrolls = tool_type_ == Tool::Arrow || tool_type_ == Tool::ArrowNode || tool_type_ == Tool::Zoom ||
                             tool_type_ == Tool::ZoomOut;
        return scrolls && workspace_.GetCurrentPage() && !preview_ && !HasTemporaryTool() &&
               SelectTemporaryTool(Tool::Hand);
    }
    if (key == VK_ESCAPE && drag_.IsOnGuideline())
        EndDrag();
    if (IsDragging() && key != VK_ESCAPE)
        return true; // a second edit in the middle of the first would end up in no undo step

    bool handled = true, leaves = false;
    CallTool([&](CVX_VornToolUI& tool) {
        switch (key) {
        case VK_BACK: return tool.OnBackspaceKey();
        case VK_TAB: leaves = !tool.OnTabKey() && !IsTextTool(tool_type_); return;
        case VK_RETURN: return tool.OnEnterKey();
        case VK_ESCAPE: return tool.Cancel();
        case VK_LEFT: return tool.OnArrowKey({-1, 0});
        case VK_UP: return tool.OnArrowKey({0, -1});
        case VK_RIGHT: return tool.OnArrowKey({1, 0});
        case VK_DOWN: return tool.OnArrowKey({0, 1});
        case VK_HOME:
        case VK_END: handled = tool.OnLineKey(key == VK_END); return;
        case VK_EXECUTE: return tool.OnExecuteKey();
        case VK_DELETE: return tool.OnDeleteKey();
        default: handled = false;
        }
    });
    if (leaves)
        workspace_.RunCommand(IsShiftDown() ? command::PreviousPane : command::NextPane);
    return handled;
}

bool CVX_VornControlMatUI::OnKeyUp(UINT)
{
    PopTemporaryTool();
    return false;
}

void CVX_VornControlMatUI::OnChar(wchar_t character)
{
    if (IsDragging())
        return;
    bool typed = false;
    CallTool([&](CVX_VornToolUI& tool) { typed = tool.OnChar(character); });
    if (const std::optional<Tool> tool = FindToolOfLetter(character); tool && !typed && !IsCtrlDown())
        workspace_.SetTool(*tool);
}

// ---- Fingers ----

void CVX_VornControlMatUI::OnTap(POINT pixel, UINT keys)
{
    FinishDrag(); // the mouse's
    MovePointer(pixel);
    CallTool([&](CVX_VornToolUI& tool) { tool.OnTap(GetPointer({}, keys)); });
    EndDrag();
    PopTemporaryTool();
}

void CVX_VornControlMatUI::OnTouchDown(POINT pixel, UINT keys)
{
    OnTouchMove(pixel, keys);
    OnLButtonDown(pixel.x, pixel.y, keys);
}

void CVX_VornControlMatUI::OnTouchMove(POINT pixel, UINT keys)
{
    if (CVX_VornProject* project = workspace_.GetCurrentProject())
        project->input_flags = keys;
    OnMouseMove(pixel.x, pixel.y, keys);
}

void CVX_VornControlMatUI::OnTouchUp(POINT pixel, UINT keys)
{
    OnLButtonUp(pixel.x, pixel.y, keys);
}

// A hand that wants to zoom must not leave a dot of the pencil, or a shape that has slipped.
void CVX_VornControlMatUI::OnTouchDropped(POINT pixel, UINT keys)
{
    const CVX_VornProject* project = workspace_.GetCurrentProject();
    const CVX_UndoAction* before = project ? HistoryOf(*project).GetUndoAction() : nullptr;
    OnTouchUp(pixel, keys);
    if (project && HistoryOf(*project).GetUndoAction() != before)
        workspace_.RunCommand(command::Undo);
}

void CVX_VornControlMatUI::OnPinch(const Pinch& pinch)
{
    MovePointer(pinch.center);
    gesture_.factor = pinch.scale;
    gesture_.radians = pinch.turn;
    FollowGesture();
}

void CVX_VornControlMatUI::FollowGesture()
{
    gesture_.center = GetPointer({}, 0);
    CallTool([&](CVX_VornToolUI& tool) { (gesture_tool_ ? *gesture_tool_ : tool).OnGesture(gesture_); });
}

void CVX_VornControlMatUI::OnZoomGestureBegin(POINT pixel)
{
    FinishDrag();
    MovePointer(pixel);
    CallTool([&](CVX_VornToolUI& tool) { tool.OnZoomGestureBegin(GetPointer({}, 0)); });
}

void CVX_VornControlMatUI::ActivateTemporaryZoomTool(const Pointer& pointer)
{
    gesture_tool_ = GetTool(Tool::Zoom);
    gesture_tool_->OnZoomGestureBegin(pointer);
}

void CVX_VornControlMatUI::OnScaleGesture(double factor)
{
    gesture_.factor = factor;
    FollowGesture();
}

void CVX_VornControlMatUI::OnRotateGestureBegin(POINT pixel)
{
    FinishDrag();
    MovePointer(pixel);
    CallTool([&](CVX_VornToolUI& tool) { tool.OnRotateGestureBegin(GetPointer({}, 0)); });
}

void CVX_VornControlMatUI::OnRotateGesture(double radians)
{
    gesture_.radians = radians;
    FollowGesture();
}

void CVX_VornControlMatUI::OnGestureEnd(POINT pixel)
{
    MovePointer(pixel);
    gesture_tool_ = nullptr;
    gesture_ = {};
    FinishDrag();
}

// ---- Pop-up menus ----

void CVX_VornControlMatUI::OnRButtonUp(int x, int y, UINT keys)
{
    if (IsDragging())
        return;
    pointer_ = {x, y};
    CallTool([&](CVX_VornToolUI& tool) { tool.OnSecondaryTap(GetPointer({}, keys)); });
    const POINT on_screen = ToScreen(POINT{x, y});
    if (CountSelected() > 0)
        ShowSelectionMenu(on_screen);
    else
        ShowCanvasMenu(on_screen);
}

void CVX_VornControlMatUI::ShowCanvasMenu(POINT on_screen)
{
    CVX_Menu menu;
    menu.Load(menu::Canvas);
    CVX_Menu items = menu.GetSubMenu(0);
    items.RemoveItem(items.FindSubMenuOf(command::MaterialSizeCustom), MenuItemBy::Position);
    items.RemoveItem(command::MatSize12x6, MenuItemBy::Command);
    TrackMenu(menu, on_screen);
}

void CVX_VornControlMatUI::ShowSelectionMenu(POINT on_screen)
{
    CVX_Menu menu;
    menu.Load(menu::Object);
    TrackMenu(menu, on_screen);
}

void CVX_VornControlMatUI::TrackMenu(CVX_Menu& menu, POINT on_screen)
{
    CVX_Menu items = menu.GetSubMenu(0);
    workspace_.UpdateMenu(items);
    if (const ItemId id = menu.TrackPopup(on_screen.x, on_screen.y, *this))
        workspace_.RunCommand(id);
}
