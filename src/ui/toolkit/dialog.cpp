#include "ui/toolkit/dialog.h"

#include "platform/ports/hand_over.h"
#include "platform/windows/pictures.h"

#include <algorithm>
#include <utility>

// ---- Modal ----

// A call of DoModal that hasn't returned yet. It outlives the dialog when a handler deletes that.
struct CVX_Dialog::Run {
    CVX_Dialog* dialog; // none once it is deleted
    Run* outer;

    static inline Run* innermost = nullptr;
};

namespace {

// The language module's when it has the template.
HINSTANCE FindTemplateModule(DialogId dialog_template)
{
    const HINSTANCE language = GetLanguageModule();
    return language && !FindResourceData(language, L"DIALOG", dialog_template).empty() ? language : GetProgramModule();
}

} // namespace

int CVX_Dialog::DoModal(DialogId dialog_template, CVX_Window parent, CloseHandler on_close)
{
    intptr_t result = -1;
    RunOnUserInterface([&] {
        DestroyWindow();
        on_close_ = std::move(on_close);
        parent_ = parent;
        Run run{this, Run::innermost};
        Run::innermost = &run;
        modal_ = true;
        result = DialogBoxParamW(FindTemplateModule(dialog_template), dialog_template, parent.GetWindow(), DialogProc,
                                 reinterpret_cast<LPARAM>(this),
                                 parent.HasWindow() ? GetTopLevelWindows() : std::vector<HWND>());
        // The dialog may be deleted by now.
        Run::innermost = run.outer;
        if (run.dialog)
            run.dialog->modal_ = false;
    });
    return static_cast<int>(result);
}

void CVX_Dialog::EndModal(int result)
{
    if (!window_)
        return;
    modal_result_ = result;
    const HWND window = window_;
    const CloseHandler on_close = std::exchange(on_close_, nullptr);
    ForgetWindow();
    if (!EndDialog(window, result))
        ::DestroyWindow(window); // it wasn't modal
    if (on_close)
        on_close(this); // which may delete this object
}

// ---- Making and ending ----

CVX_Dialog::CVX_Dialog() : background_brush_(CreateSolidBrush(background_color_)) {}

CVX_Dialog::~CVX_Dialog()
{
    for (Run* run = Run::innermost; run; run = run->outer) {
        if (run->dialog == this)
            run->dialog = nullptr;
    }
    DestroyWindow();
    DeleteObject(background_brush_);
}

bool CVX_Dialog::Create(HINSTANCE module, DialogId dialog_template, HWND parent)
{
    DestroyWindow();
    return CreateDialogParamW(module, dialog_template, parent, DialogProc, reinterpret_cast<LPARAM>(this)) != nullptr;
}

bool CVX_Dialog::CreateModeless(DialogId dialog_template, CVX_Window parent)
{
    parent_ = parent;
    return Create(FindTemplateModule(dialog_template), dialog_template, parent.GetWindow());
}

bool CVX_Dialog::CreateChild(DialogId dialog_template, const CVX_Rect* area, const CVX_Dialog& parent, bool visible)
{
    if (!Create(FindTemplateModule(dialog_template), dialog_template, parent.window_))
        return false;
    if (area)
        MoveWindow(window_, area->left, area->top, area->Width(), area->Height());
    if (visible)
        ShowWindow(window_, SW_SHOW);
    else
        Unembed();
    return true;
}

void CVX_Dialog::EmbedChild(CVX_Dialog& child, const CVX_Rect* area)
{
    const CVX_Rect place = area ? *area : GetClientRect();
    SetParent(child.window_, window_);
    MoveWindow(child.window_, place);
    ShowWindow(child.window_, SW_SHOW);
}

void CVX_Dialog::Unembed()
{
    ShowWindow(window_, SW_HIDE);
    SetParent(window_, HWND_MESSAGE);
}

void CVX_Dialog::DestroyWindow()
{
    const HWND window = window_;
    ForgetWindow();
    ::DestroyWindow(window);
}

// No message reaches this object any more.
void CVX_Dialog::ForgetWindow()
{
    SetWindowLongPtrW(window_, GWLP_USERDATA, 0);
    window_ = nullptr;
}

bool CVX_Dialog::HideIfModeless()
{
    return IsModal() || ShowWindow(window_, SW_HIDE);
}

std::vector<CVX_Window> CVX_Dialog::HideModelessDialogs()
{
    std::vector<CVX_Window> hidden;
    for (CVX_Window window : GetTopLevelWindows(window_)) {
        const CVX_Dialog* dialog = FindDialog(window.GetWindow());
        if (dialog && !dialog->IsModal() && window.IsVisible()) {
            window.Show(false);
            hidden.push_back(window);
        }
    }
    return hidden;
}

// ---- Window and place ----

CVX_Rect CVX_Dialog::TakePlace(ItemId item)
{
    const HWND window = GetDlgItem(window_, item);
    const CVX_Rect place = ScreenToClient(window_, GetWindowRect(window));
    ::DestroyWindow(window);
    return place;
}

void CVX_Dialog::SetItemId(ItemId id)
{
    SetWindowLongPtrW(window_, GWLP_ID, id);
}

void CVX_Dialog::SetWidth(int width)
{
    SetWindowPos(window_, nullptr, 0, 0, width, GetWindowRect(window_).Height(),
                 SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void CVX_Dialog::SetHeight(int height)
{
    SetWindowPos(window_, nullptr, 0, 0, GetWindowRect(window_).Width(), height,
                 SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void CVX_Dialog::AcceptDroppedFiles()
{
    SetWindowLongPtrW(window_, GWL_EXSTYLE, GetWindowLongPtrW(window_, GWL_EXSTYLE) | WS_EX_ACCEPTFILES);
}

void CVX_Dialog::SetProgramIcon(IconId icon_id)
{
    SetClassLongPtrW(window_, GCLP_HICON, reinterpret_cast<intptr_t>(LoadIconW(GetProgramModule(), icon_id)));
}

void CVX_Dialog::SetSmallestSize(SIZE size)
{
    ::SetSmallestSize(window_, size);
}

void CVX_Dialog::Maximize()
{
    ShowWindow(window_, SW_MAXIMIZE);
}

void CVX_Dialog::Restore()
{
    ShowWindow(window_, SW_RESTORE);
}

bool CVX_Dialog::IsMaximized() const
{
    return IsZoomed(window_);
}

void CVX_Dialog::CenterInWindow(CVX_Window window)
{
    CVX_Rect room{0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
    if (window.HasWindow()) {
        room = window.GetClientRect();
        if (GetAncestor(window_, GA_PARENT) != window.GetWindow())
            room = ClientToScreen(window.GetWindow(), room);
    }
    const CVX_Rect place = GetWindowRect(window_);
    SetWindowPos(window_, nullptr, room.left + room.Width() / 2 - place.Width() / 2,
                 room.top + room.Height() / 2 - place.Height() / 2, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void CVX_Dialog::FitRectToMonitor(CVX_Rect area, bool keep_on_screen)
{
    MONITORINFO monitor;
    if (keep_on_screen && !MonitorFromRect(area, MONITOR_DEFAULTTONULL) &&
        GetMonitorInfoW(MonitorFromPoint({}, MONITOR_DEFAULTTOPRIMARY), monitor)) {
        const auto shift = [](int& from, int& to, int first, int last) {
            const int length = to - from;
            if (from < first)
                from = first;
            else if (to > last)
                from = std::max(first, last - length);
            to = std::min(from + length, last);
        };
        shift(area.left, area.right, monitor.rcWork.left, monitor.rcWork.right);
        shift(area.top, area.bottom, monitor.rcWork.top, monitor.rcWork.bottom);
    }
    MoveWindow(window_, area);
}

CVX_Rect CVX_Dialog::GetNormalRect() const
{
    WINDOWPLACEMENT placement;
    if (!GetWindowPlacement(window_, placement) || placement.showCmd == SW_SHOWNORMAL)
        return GetWindowRect(window_);
    return placement.rcNormalPosition;
}

// ---- Hot keys ----

void CVX_Dialog::AddHotKey(int id, UINT modifiers, UINT key)
{
    RegisterHotKey(window_, id, modifiers, key);
}

std::unique_ptr<HandOverListener> CVX_Dialog::ListenForOthers(std::wstring_view name) const
{
    return std::make_unique<HandOverListener>(window_, name);
}

bool CVX_Dialog::HasTabStop() const
{
    return GetNextDlgTabItem(window_, nullptr, false) != nullptr;
}

void CVX_Dialog::RemoveHotKey(int id)
{
    UnregisterHotKey(window_, id);
}

// ---- Drawing ----

void CVX_Dialog::SetBackgroundColor(COLORREF color)
{
    DeleteObject(background_brush_);
    background_brush_ = CreateSolidBrush(color);
    background_color_ = color;
    text_color_ = theme::PaletteOn(color).text;
    InvalidateRect(window_);
}

bool CVX_Dialog::OnEraseBackground(HDC dc)
{
    FillRect(dc, GetClientRect(), background_brush_);
    return true;
}

bool RegisterDefaultWindowClass()
{
    WNDCLASSEXW plain;
    plain.style = CS_HREDRAW | CS_VREDRAW;
    plain.hCursor = LoadSystemCursor(IDC_ARROW);
    plain.hbrBackground = static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH));
    plain.lpszClassName = L"VM_DEFAULT_WINDOW_CLASSNAME";
    return RegisterClassExW(plain);
}
