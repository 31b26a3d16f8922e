// Templates make room for their own labels in each language, but not for what the program puts into them.
#pragma once

#include "foundation/language.h"
#include "platform/controls/controls.h"
#include "platform/drawing/theme.h"
#include "platform/system/resource.h"
#include "platform/system/text.h"

#include <gtest/gtest.h>
#include <set>

// The program speaks German while this lives.
struct InGerman {
    InGerman() { EXPECT_TRUE(LoadLanguageModule(L"DE")); }
    ~InGerman() { FreeResourceModule(); }
};

// Adds "item: text" for each entry of a list, button and label in the window that is wider than its control. Panes
// count whether they are shown or not.
inline void FindCutOffTexts(HWND window, std::set<std::string>& found)
{
    const HDC dc = GetDC(window);
    SelectObject(dc, GetDefaultFont());
    for (HWND item = GetWindow(window, GW_CHILD); item; item = GetWindow(item, GW_HWNDNEXT)) {
        const auto check = [&](const std::wstring& text, int beside) {
            const SIZE size = GetTextExtentPoint32W(dc, text);
            const RECT room = GetClientRect(item);
            const bool is_separator = text.starts_with(L"--");
            if (!text.empty() && !is_separator &&
                size.cx + beside > room.right * std::max<int>(beside ? 1 : room.bottom / size.cy, 1))
                found.insert(std::to_string(GetDlgCtrlID(item)) + ": " + ToUtf8(text));
        };
        const std::wstring kind = GetClassNameW(item);
        const auto style = GetWindowLongPtrW(item, GWL_STYLE);
        if (kind != WC_COMBOBOX && kind != WC_BUTTON && kind != WC_STATIC) {
            FindCutOffTexts(item, found);
        } else if (!(style & WS_VISIBLE)) {
            continue;
        } else if (kind == WC_COMBOBOX) {
            if (GetClientRect(item).right < 30) // only an arrow
                continue;
            for (WPARAM row = 0; row < static_cast<WPARAM>(SendMessageW(item, CB_GETCOUNT)); row++) {
                std::wstring text(static_cast<size_t>(SendMessageW(item, CB_GETLBTEXTLEN, row)), 0);
                SendMessageW(item, CB_GETLBTEXT, row, reinterpret_cast<LPARAM>(text.data()));
                check(text, theme::Padding + 20);
            }
        } else if (kind == WC_STATIC || !(style & BS_ICON)) {
            check(GetWindowTextW(item), kind == WC_STATIC ? 0 : theme::Padding);
        }
    }
    ReleaseDC(window, dc);
}
