// The pane of a dialog that explains it.
#pragma once

#include "foundation/language.h"
#include "foundation/user_folders.h"
#include "ui/toolkit/controls/web_browser.h"

class HintPane : public CVX_WebBrowserControl {
public:
    // Of a folder below "Hints", in the user's language
    void ShowPage(std::wstring_view folder, std::wstring_view page)
    {
        SetHandleEvents(true);
        NavigateToFile(FindLocalizedHtmlPage(page, GetAppFolderFile(L"Hints/" + std::wstring(folder))));
    }

private:
    bool TakesKeys() const override { return false; }
};
