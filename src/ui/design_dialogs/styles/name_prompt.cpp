#include "ui/design_dialogs/styles/name_prompt.h"

#include "platform/controls/controls.h"
#include "ui/toolkit/dialog.h"
#include "ui/toolkit/edit_box.h"
#include "ui/toolkit/message_box.h"
#include "ui/toolkit/static_text.h"

#include <algorithm>

namespace {

class CVX_VornRenameDialog : public CVX_Dialog {
public:
    explicit CVX_VornRenameDialog(CVX_VornRenameRequest& request) : request_(request) {}

private:
    enum Item { Name = 1428, Prompt = 1429 };

    void OnInitDialog() override
    {
        SetTitleById(request_.title_id);
        prompt_.Attach(Prompt, *this);
        prompt_.SetTextById(request_.prompt_id);
        name_.Attach(Name, *this);
        name_.SetText(request_.name);
        SendMessageW(name_.GetWindow(), EM_SETLIMITTEXT, 511);
    }

    bool ControlsToData() override
    {
        const std::wstring name = name_.GetText();
        if (const int refusal = request_.validator ? request_.validator(name) : 0) {
            ShowErrorMessageById(GetWindow(), 133, refusal);
            name_.Focus();
            return false;
        }
        request_.name = name;
        return true;
    }

    CVX_VornRenameRequest& request_;
    CVX_ControlStaticText prompt_;
    CVX_ControlEditBox name_;
};

} // namespace

bool AskForName(CVX_VornRenameRequest& request, HWND owner)
{
    return CVX_VornRenameDialog(request).DoModal(418, owner) == IDOK;
}

CVX_FilePath FindFreeFile(const CVX_FilePath& folder, std::wstring_view name, std::wstring_view extension)
{
    std::wstring stem(name.substr(0, name.rfind(L'.')));
    std::ranges::replace_if(
        stem, [](wchar_t c) { return c < L' ' || std::wstring_view(L"/\\:*?\"<>|\x7F").find(c) != std::wstring::npos; },
        L'_');
    if (stem.empty() || stem.front() == L'.') // it would be hidden
        stem.insert(0, L"_");

    CVX_FilePath file;
    file.CombineFolder(Format(L"%s.%s", stem, extension), folder);
    for (int number = 2; file.Exists(); number++)
        file.CombineFolder(Format(L"%s (%d).%s", stem, number, extension), folder);
    return file;
}
