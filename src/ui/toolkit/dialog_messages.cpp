// From window messages to the operations of a dialog.
#include "foundation/file_path.h"
#include "ui/toolkit/controls/list_view.h"
#include "ui/toolkit/dialog.h"
#include "ui/toolkit/menu.h"

#include <algorithm>

CVX_Dialog* FindDialog(HWND window)
{
    const auto procedure = reinterpret_cast<DLGPROC>(GetWindowLongPtrW(window, DWLP_DLGPROC));
    return procedure == DialogProc ? reinterpret_cast<CVX_Dialog*>(GetWindowLongPtrW(window, GWLP_USERDATA)) : nullptr;
}

LRESULT DialogProc(HWND window, UINT message, WPARAM first, LPARAM second)
{
    if (message == WM_INITDIALOG) {
        auto* dialog = reinterpret_cast<CVX_Dialog*>(second);
        SetWindowLongPtrW(window, GWLP_USERDATA, second);
        dialog->window_ = window;
        dialog->OnInitDialog();
        return true;
    }
    CVX_Dialog* dialog = FindDialog(window);
    if (!dialog)
        return false;
    if (message == later_message) {
        DoLater(first);
        return true;
    }
    return dialog->HandleMessage(message, first, second);
}

namespace {

DrawnItem ToDrawnItem(const DRAWITEMSTRUCT& request)
{
    DrawnItem item;
    item.dc = request.hDC;
    item.area = request.rcItem;
    item.row = static_cast<int>(request.itemID);
    item.enabled = !(request.itemState & (ODS_GRAYED | ODS_DISABLED));
    item.selected = request.itemState & ODS_SELECTED;
    item.hot = request.itemState & ODS_HOTLIGHT;
    item.focused = request.itemState & ODS_FOCUS;
    item.access_key = request.accessKey;
    item.is_field = request.itemState & ODS_COMBOBOXEDIT;
    if (request.CtlType == ODT_LISTVIEW)
        item.first_column = static_cast<int>(SendMessageW(request.hwndItem, LVM_GETCOLUMNWIDTH, 0));
    return item;
}

} // namespace

LRESULT CVX_Dialog::HandleMessage(UINT message, WPARAM first, LPARAM second)
{
    const HWND window = window_;
    const int x = SignedLowWord(second), y = SignedHighWord(second);
    const auto first_word = static_cast<UINT>(LowWord(static_cast<intptr_t>(first)));
    const auto source = reinterpret_cast<HWND>(second);
    const auto dc = reinterpret_cast<HDC>(first);
    switch (message) {
    case WM_DESTROY: OnDestroy(); return false;
    case WM_NCDESTROY: ForgetWindow(); return false;
    case WM_ENDSESSION: return !OnEndSession();
    case WM_CLOSE: return OnClose();

    case WM_SIZE: OnSize(LowWord(second), HighWord(second)); return false;
    case WM_MOVE: return OnMove(x, y);
    case WM_MOVING: return OnMoving(*reinterpret_cast<CVX_Rect*>(second), static_cast<UINT>(first));
    case WM_ACTIVATE: return OnActivate(first_word != WA_INACTIVE);
    case WM_SETFOCUS:
    case WM_KILLFOCUS: return OnFocus(message == WM_SETFOCUS);
    case WM_SHOWWINDOW: return OnShowWindow(first != 0);

    case WM_ERASEBKGND: return OnEraseBackground(dc);
    case WM_PAINT: {
        PAINTSTRUCT paint;
        OnPaint(BeginPaint(window, paint));
        EndPaint(window, paint);
        return true;
    }
    case WM_CTLCOLORDLG: return reinterpret_cast<LRESULT>(background_brush_);
    case WM_CTLCOLORSTATIC:
        SetTextColor(dc, text_color_);
        SetBkColor(dc, background_color_);
        return reinterpret_cast<LRESULT>(background_brush_);
    case WM_DRAWITEM: {
        const auto& request = *reinterpret_cast<const DRAWITEMSTRUCT*>(second);
        const DrawnItem item = ToDrawnItem(request);
        return request.CtlType == ODT_MENU ? DrawMenuItem(request.itemData, item)
                                           : OnDrawItem(ItemId(static_cast<int>(first)), item);
    }
    case WM_MEASUREITEM: return MeasureMenuItem(*reinterpret_cast<MEASUREITEMSTRUCT*>(second));

    case WM_COMMAND:
        return HandleCommand(ItemId(static_cast<int>(first_word)), Notice(HighWord(static_cast<intptr_t>(first))),
                             source);
    case WM_USER + 1: // NotifyParent
        if (CVX_Control* control = FindControl(source))
            OnValueChanged(static_cast<int>(first), *control);
        return true;
    case WM_NOTIFY:
        ReflectMessage(message, first, second);
        if (FindDialog(window) == this)
            HandleRowNotice(ItemId(static_cast<int>(first)), *reinterpret_cast<const NMHDR*>(second));
        return false;
    case WM_HSCROLL:
    case WM_VSCROLL: {
        if (ReflectMessage(message, first, second))
            return true;
        CVX_Control* control = FindControl(source);
        if (!control)
            return false;
        return OnSlide(first_word == TB_THUMBTRACK ? SliderMove::Drag
                       : first_word == TB_ENDTRACK ? SliderMove::End
                                                   : SliderMove::Step,
                       *control);
    }

    case WM_LBUTTONDOWN: return OnLButtonDown(x, y, first_word);
    case WM_LBUTTONUP: return OnLButtonUp(x, y, first_word);
    case WM_LBUTTONDBLCLK: return OnLButtonDblClk(x, y, first_word);
    case WM_RBUTTONDOWN: return OnRButtonDown(x, y, first_word);
    case WM_RBUTTONUP: return OnRButtonUp(x, y, first_word);
    case WM_MOUSEMOVE: return OnMouseMove(x, y, first_word);
    case WM_MOUSEWHEEL: return OnMouseWheel(SignedHighWord(static_cast<intptr_t>(first)), first_word);
    case WM_MOUSEHWHEEL: // as the wheel does with Shift
        return OnMouseWheel(-SignedHighWord(static_cast<intptr_t>(first)), first_word | MK_SHIFT);
    case WM_KEYDOWN: return OnKeyDown(static_cast<UINT>(first));
    case WM_HOTKEY: return OnHotKey(static_cast<int>(first));
    case WM_CLIPBOARDUPDATE: OnClipboardChanged(); return true;
    case WM_COPYDATA:
        if (const auto* data = reinterpret_cast<const COPYDATASTRUCT*>(second))
            OnHandedOver(static_cast<uint32_t>(data->dwData), {static_cast<const char*>(data->lpData), data->cbData});
        return true;
    case WM_DROPFILES: HandleDroppedFiles(*reinterpret_cast<HDROP>(first)); return true;
    default: return false;
    }
}

void CVX_Dialog::HandleRowNotice(ItemId id, const NMHDR& notice)
{
    if (!dynamic_cast<CVX_ControlListView*>(FindControl(notice.hwndFrom)))
        return;
    const auto& change = reinterpret_cast<const NMLISTVIEW&>(notice);
    const UINT changed = notice.code == LVN_ITEMCHANGED ? change.uNewState ^ change.uOldState : 0;
    if (notice.code == NM_CLICK)
        OnRowClicked(id, change.iItem);
    else if (notice.code == NM_DBLCLK)
        OnRowDoubleClicked(id, change.iItem);
    else if (changed & LVIS_SELECTED)
        OnRowChanged(id, change.uNewState & LVIS_SELECTED ? RowChange::Selected : RowChange::Unselected, change.iItem);
    else if (changed & LVIS_STATEIMAGEMASK)
        OnRowChanged(id, RowChange::Ticked, change.iItem);
}

bool CVX_Dialog::HandleCommand(ItemId id, Notice notice, HWND source)
{
    const HWND window = window_;
    CVX_Control* control = FindControl(source);
    if (control && (notice == Notice::Left || notice == Notice{CBN_KILLFOCUS})) {
        OnValueChanged(0, *control);
        if (FindDialog(window) != this)
            return true;
    }
    return OnCommand(id, notice);
}

void CVX_Dialog::HandleDroppedFiles(const DroppedFiles& dropped)
{
    std::vector<CVX_FilePath> files;
    for (const std::wstring& path : dropped.paths)
        files.emplace_back(path);
    std::stable_sort(files.begin(), files.end(), CompareFileNamesLess);
    OnDropFiles(files, dropped.point.x, dropped.point.y);
}

void CVX_Dialog::OnDropFiles(const std::vector<CVX_FilePath>& files, int x, int y)
{
    const HWND window = window_;
    for (const CVX_FilePath& file : files) {
        if (FindDialog(window) == this)
            OnDropFile(file, x, y);
    }
}

// ---- What dialogs do by themselves ----

void CVX_Dialog::OnInitDialog()
{
    BindControls();
    InitControls();
    DataToControls();
}

bool CVX_Dialog::OnCommand(ItemId id, Notice notice)
{
    if (!IsModal() || notice != Notice::Clicked || (id != IDOK && id != IDCANCEL))
        return false;
    if (id == IDCANCEL || ControlsToData())
        EndModal(id);
    return true;
}

bool CVX_Dialog::OnClose()
{
    DestroyWindow();
    return true;
}
