// The main window on a small laptop, and a user who works its properties panel.
#pragma once

#include "testing/main_window.h"
#include "ui/panels/panel.h"
#include "ui/toolkit/controls/color_button.h"

struct Panel : MainWindowTest {
    Panel()
    {
        MoveWindow(window.GetWindow(), 0, 0, 1366, 740);
        panel.SplitOffLayers();
        RunMessages();
    }

    // The items below are those of this section, which comes forward.
    HWND In(SectionId id)
    {
        section = id;
        panel.ShowSection(id);
        RunMessages();
        return panel.GetSection(id).GetWindow();
    }
    HWND Item(int id) { return GetDlgItem(In(section), id); }
    std::wstring Text(int id) { return GetWindowTextW(Item(id)); }
    int Row(int id) { return static_cast<int>(SendMessageW(Item(id), CB_GETCURSEL)); }
    int Rows(int id) { return static_cast<int>(SendMessageW(Item(id), CB_GETCOUNT)); }
    int Check(int id) { return static_cast<int>(SendMessageW(Item(id), BM_GETCHECK)); }

    void Enter(int id, std::wstring_view text)
    {
        SetFocus(Item(id));
        RunMessages();
        SendMessageW(Item(id), EM_SETSEL, 0, -1);
        Type(text);
        Press(VK_RETURN);
    }
    void Pick(int id, int row)
    {
        SendMessageW(Item(id), CB_SETCURSEL, row);
        SendMessageW(In(section), WM_COMMAND, MakeLong(id, CBN_SELCHANGE), reinterpret_cast<LPARAM>(Item(id)));
        RunMessages();
    }
    void Push(int id)
    {
        SendMessageW(Item(id), BM_CLICK);
        RunMessages();
    }
    static void AnswerPicker(std::optional<CVX_VornColor> answer)
    {
        PickColor = [answer](CVX_Window, CVX_VornColor& color) {
            color = answer.value_or(color);
            return answer.has_value();
        };
    }
    size_t Steps() const { return History().GetIndex(); }

    CVX_VornObject& AddText(std::wstring_view letters)
    {
        Select({});
        window.SetTool(CVX_VornToolType::Text);
        const POINT place = PixelOf(2, 3 + 2.0 * static_cast<double>(Layers().size()));
        Click(canvas.GetWindow(), place.x, place.y);
        Type(letters);
        window.SetTool(CVX_VornToolType::Arrow);
        Select({Layers().back().get()});
        return *Layers().back();
    }

    CVX_VornPropertiesUI4& panel = window.GetPanel();
    SectionId section = SectionId::PosSize;
};
