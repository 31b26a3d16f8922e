#include "ui/toolkit/controls/drop_list.h"

#include "platform/system/resource.h"

namespace {

constexpr size_t separator_length = 54;

LPARAM ToParameter(const std::wstring& text)
{
    return reinterpret_cast<LPARAM>(text.c_str());
}

int IndexOrNone(LRESULT answer)
{
    return answer < 0 ? -1 : static_cast<int>(answer);
}

} // namespace

int CVX_ControlDropList::AddString(std::wstring_view text)
{
    return IndexOrNone(SendMessageW(GetWindow(), CB_ADDSTRING, 0, ToParameter(std::wstring(text))));
}

int CVX_ControlDropList::AddStringById(TextId string_id)
{
    return AddString(ProgramText(string_id));
}

int CVX_ControlDropList::AddSeparator()
{
    return AddString(std::wstring(separator_length, L'-'));
}

int CVX_ControlDropList::InsertString(std::wstring_view text, int index)
{
    return IndexOrNone(
        SendMessageW(GetWindow(), CB_INSERTSTRING, static_cast<WPARAM>(index), ToParameter(std::wstring(text))));
}

int CVX_ControlDropList::DeleteString(int index)
{
    return IndexOrNone(SendMessageW(GetWindow(), CB_DELETESTRING, static_cast<WPARAM>(index)));
}

void CVX_ControlDropList::DeleteLast()
{
    if (const int count = GetCount())
        DeleteString(count - 1);
}

void CVX_ControlDropList::Clear()
{
    SendMessageW(GetWindow(), CB_RESETCONTENT);
}

int CVX_ControlDropList::GetCount() const
{
    return static_cast<int>(SendMessageW(GetWindow(), CB_GETCOUNT));
}

std::wstring CVX_ControlDropList::GetString(int index) const
{
    const LRESULT length = SendMessageW(GetWindow(), CB_GETLBTEXTLEN, static_cast<WPARAM>(index));
    if (length <= 0)
        return {};
    std::wstring text(static_cast<size_t>(length), 0);
    SendMessageW(GetWindow(), CB_GETLBTEXT, static_cast<WPARAM>(index), reinterpret_cast<LPARAM>(text.data()));
    return text;
}

int CVX_ControlDropList::GetCurSel() const
{
    return GetWindow() ? IndexOrNone(SendMessageW(GetWindow(), CB_GETCURSEL)) : -1;
}

void CVX_ControlDropList::SetCurSel(int index)
{
    SendMessageW(GetWindow(), CB_SETCURSEL, static_cast<WPARAM>(index));
}

void CVX_ControlDropList::SetDropWidth(int width)
{
    SendMessageW(GetWindow(), CB_SETDROPPEDWIDTH, static_cast<WPARAM>(width));
}

void CVX_ControlDropList::SetRowSize(int width, int height)
{
    SetDropWidth(width);
    SendMessageW(GetWindow(), CB_SETITEMHEIGHT, 0, height);
}
