#include "ui/design_dialogs/styles/name_prompt.h"

#include "foundation/file_names.h"
#include "resources/dialogs/objects_and_pages.h"
#include "resources/strings/general.h"
#include "ui/toolkit/controls/edit_box.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/toolkit/dialog.h"
#include "ui/toolkit/message_box.h"

namespace {

class CVX_VornRenameDialog : public CVX_Dialog {
public:
    explicit CVX_VornRenameDialog(CVX_VornRenameRequest& request) : request_(request) {}

private:
    using enum dialog::rename::Item;

    void OnInitDialog() override
    {
        SetTextById(request_.title_id);
        prompt_.Attach(Prompt, *this);
        prompt_.SetTextById(request_.prompt_id);
        name_.Attach(Name, *this);
        name_.SetText(request_.name);
        name_.SetTextLimit(511);
    }

    bool ControlsToData() override
    {
        const std::wstring name = name_.GetText();
        if (const TextId refusal = request_.validator ? request_.validator(name) : TextId{}) {
            ShowErrorMessageById(*this, text::Error, refusal);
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

bool AskForName(CVX_VornRenameRequest& request, CVX_Window owner)
{
    return CVX_VornRenameDialog(request).DoModal(dialog::rename::Template, owner) == IDOK;
}

CVX_FilePath FindFreeFile(const CVX_FilePath& folder, std::wstring_view name, std::wstring_view extension)
{
    const std::wstring stem = CleanFileName(name.substr(0, name.rfind(L'.')));
    const CVX_FilePath wanted = PathInside(folder, Format(L"%s.%s", stem, extension));
    CVX_FilePath file = wanted;
    for (int number = 2; file.Exists(); number++)
        file = NumberFile(wanted, number);
    return file;
}
