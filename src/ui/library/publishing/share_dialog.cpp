/*
 * Runs a modal dialog in which three pages edit the current project's info in place, then packs
 * the project and uploads it. Run fills in help from the project file, takes a snapshot, shows the
 * dialog and compares afterwards to decide whether the project has become unsaved. ShareProject
 * checks the input and writes the document into a scratch folder. The inherited StartUpload then
 * calls back into RunUpload and the questions here, as often as the attempt has to be repeated.
 */
#include "ui/library/publishing/share_dialog.h"

#include "formats/native/project_help.h"
#include "formats/native/vtel_versions.h"
#include "foundation/file_names.h"
#include "library/online/online_account.h"
#include "rendering/vtel_preview_renderer.h"
#include "resources/dialogs/online.h"
#include "resources/icons.h"
#include "resources/strings/online.h"
#include "ui/library/publishing/pages.h"
#include "ui/library/publishing/upload_dialog.h"
#include "ui/toolkit/message_box.h"
#include "ui/toolkit/progress_dialog.h"
#include "ui/workspace/unsaved.h"
#include "ui/workspace/workspace.h"

namespace {

constexpr auto info_items = InfoPage::Items::Of<dialog::share_general::Item>();
constexpr auto image_items = ImagesPage::Items::Of<dialog::share_images::Item>(icon::MoveUp, icon::MoveDown);
constexpr auto help_items = HelpPage::Items::Of<dialog::share_help::Item>();

class CVX_VornShareProjectInfoPane : public InfoPage {
public:
    explicit CVX_VornShareProjectInfoPane(CVX_VornProjectInfo& info) : InfoPage(info_items), info_(info) {}

private:
    // The position in this array is the index in the drop list, so the texts added in OnInitDialog
    // must keep the same order.
    static constexpr ProjectCutType types[] = {ProjectCutType::Cut, ProjectCutType::PrintAndCut, ProjectCutType::Draw};

    void OnInitDialog() override
    {
        InfoPage::OnInitDialog();
        for (const TextId text : {text::RegularCut, text::PrintCut, text::Draw})
            cut_type_.AddStringById(text);
        // Another cut type is changed in the project itself. Since Run has taken its snapshot by
        // then, this counts as an edit.
        if (std::ranges::count(types, info_.cut_type) == 0) // only these are shared
            info_.cut_type = ProjectCutType::Cut;
        // The distance from the start of the array is the index: PrintAndCut gives 1.
        cut_type_.SetCurSel(static_cast<int>(std::ranges::find(types, info_.cut_type) - types));
        Show({&info_});
    }
    // A negative index, meaning no choice, falls back to the first type, Cut.
    void OnCutTypeChosen(int index) override { info_.cut_type = types[std::max(index, 0)]; }

    CVX_VornProjectInfo& info_;
};

class CVX_VornShareProjectDialog : public UploadDialog {
public:
    // The current project is dereferenced at once, so a project must be open before this dialog is
    // built.
    CVX_VornShareProjectDialog(CVX_VornWorkspaceUI& workspace, CVX_VornOnlineAccount& account)
        : UploadDialog(workspace, account), project_(*workspace.GetCurrentProject()), info_(project_.info)
    {
    }

    void Run()
    {
        // This comes before the snapshot, so that help merely loaded from the file does not mark
        // the project unsaved.
        ReadSavedHelp();
        const CVX_VornProjectInfo before = info_;
        DoModal(dialog::share_project::Template, workspace_);
        if (!IsSavedAlike(before, info_))
            MarkUnsaved(workspace_);
    }

private:
    using enum dialog::share_project::Item;

    // Compares only the fields that count as an edit. The preview picture and document_file, which
    // the dialog sets for its own use, are left out, so opening the dialog or packing the project
    // does not by itself mark it unsaved. Help files are compared by path and in order.
    static bool IsSavedAlike(const CVX_VornProjectInfo& a, const CVX_VornProjectInfo& b)
    {
        return a.title == b.title && a.author == b.author && a.category == b.category && a.keywords == b.keywords &&
               a.description == b.description && a.cut_type == b.cut_type && a.help_type == b.help_type &&
               a.help_text == b.help_text &&
               std::ranges::equal(a.help_files, b.help_files, {}, &CVX_FilePath::GetPath, &CVX_FilePath::GetPath);
    }

    // What was typed since the last save is newer than the file's.
    void ReadSavedHelp()
    {
        const bool has_help =
            info_.help_type != ProjectHelpType::None || !info_.help_text.IsEmpty() || !info_.help_files.empty();
        const std::unique_ptr<CVX_VornVtel> reader = NewVtelReaderForFile(project_.GetPath());
        const CVX_FilePath folder = GetOwnTempFilePath(L"_share_html");
        CVX_VornProjectInfo saved;
        // The order matters: the folder is created only if there is no help in memory, the file
        // exists and a reader was found. Reading goes into a separate object, so a failure leaves
        // info_ as it was.
        if (has_help || !project_.GetPath().Exists() || !reader || !folder.CreateFolder() ||
            !reader->ReadProjectHelp(project_.GetPath(), folder, saved))
            return;
        // Just the help is taken over; whatever else the reader filled in is dropped in favour of
        // the values in memory.
        info_.help_type = saved.help_type;
        info_.help_text = saved.help_text;
        info_.help_files = saved.help_files;
    }

    void OnInitDialog() override
    {
        if (const CVX_FilePath preview = GetOwnTempFilePath(L"pubpreview.png"); RenderProjectPreview(project_, preview))
            info_.SetRequiredPicture(preview);
        BindGreeting(Greeting, SignInLink);
        strip_.Attach(*this, LargePicture, FirstThumbnail);
        tabs_.Attach(Tabs, *this);
        AddPage(general_, dialog::share_general::Template, text::General);
        AddPage(images_, dialog::share_images::Template, text::Images);
        AddPage(help_, dialog::share_help::Template, text::Help);
        // These two pages get the info after AddPage has created their windows; the general page
        // shows it from its own OnInitDialog.
        images_.Show(&info_);
        help_.Show(&info_);

        hints_.Attach(Hints, *this);
        hints_.ShowPage(L"Share", L"index");
        tabs_.selection_event.AddHandler([this](CVX_ControlTab&) {
            // Changing tabs ends a help preview. The hints leave the preview page first, and then
            // its folder is given up.
            if (help_preview_)
                hints_.ShowPage(L"Share", L"index");
            help_preview_.reset();
        });
    }

    // Writes the help as a page into a new scratch folder and shows it in the hint pane. Each call
    // replaces the folder of the previous preview. After a failure help_preview_ stays set, so the
    // next change of tab brings the index back and clears it.
    bool PreviewHelp()
    {
        const CVX_FilePath& folder = help_preview_.emplace().path;
        const CVX_FilePath page = PathInside(folder, L"index.html");
        if (folder.IsEmpty() || !WriteHelpIndexHtml(info_, folder) || !page.Exists())
            return false;
        hints_.NavigateToFile(page);
        return true;
    }

    bool OnCommand(ItemId id, Notice) override
    {
        if (id == Upload)
            ShareProject();
        return id == IDCANCEL ? OnClose() : id == Upload;
    }

    bool OnClose() override
    {
        // The result is ignored and messages are off, so image settings that cannot be stored do
        // not keep the dialog open.
        images_.StoreImageSettings(Messages::None);
        EndModal(IDCANCEL);
        return true;
    }

    // Stops at the first check that fails, with nothing written or sent. The document is saved
    // once here, and repeated attempts in StartUpload send the same file.
    void ShareProject()
    {
        if (!general_.CheckTitle(Messages::Shown) || !images_.StoreImageSettings(Messages::Shown))
            return;
        if (info_.category.IsEmpty())
            return ShowItemError(*this, PublishError::NoCategory);
        if (info_.online_id > 0)
            return ShowErrorMessageById(*this, text::ShareError, text::ThisProjectCannotBeShared);
        info_.document_file = PathInside(work_.path, L"sharevtel.vtel5");
        if (work_.path.IsEmpty() ||
            !CVX_VornVtelWriter().Save(info_.document_file, project_, PreviewFirstPage | OmitPaths))
            return ShowErrorMessageById(*this, text::Error, text::FailedToCreateFileForUploading);
        StartUpload();
    }

    // Runs once per attempt. The user name is read anew each time, so signing in between two
    // attempts changes the author; that field is compared in Run, so an upload can leave the
    // project unsaved.
    UploadOutcome RunUpload(bool replace) override
    {
        if (!account_.GetUserName().empty())
            info_.author = account_.GetUserName();
        // Preset so that an upload that yields no outcome is reported as not sent.
        UploadOutcome outcome{UploadOutcome::Kind::NotSent};
        CVX_VornPublishProgressDialogBase progress;
        progress.Run(*this, [&] { outcome = UploadProject(account_.session, info_, work_.path, replace, progress); });
        return outcome;
    }

    bool AskToReplace(const UploadOutcome&) override
    {
        return ShowMessageBoxById({*this, MB_YESNO | MB_ICONWARNING}, text::ReplaceProject,
                                  text::YouHaveAlreadyUploadedAProject, info_.title.GetText()) == IDYES;
    }

    void ReportUploadError(int32_t code) override
    {
        constexpr int32_t not_authorized = 11;
        if (code == not_authorized)
            ShowErrorMessageById(*this, text::ShareUpload, text::YourAccountIsNotAuthorizedTo);
        else
            UploadDialog::ReportUploadError(code);
    }

    // The order of the members matters: info_ is bound through project_, and general_ and images_
    // are built from info_ and strip_, which must come before them.
    CVX_VornProject& project_;
    CVX_VornProjectInfo& info_;
    ScratchFolder work_;
    std::optional<ScratchFolder> help_preview_; // while it stands in the place of the hints
    PictureStrip strip_;
    CVX_VornShareProjectInfoPane general_{info_};
    ImagesPage images_{image_items, ImagesPage::NewPictures::AtEnd, strip_};
    HelpPage help_{help_items, [this] { return PreviewHelp(); }};
};

} // namespace

void RunShareProjectDialog(CVX_VornWorkspaceUI& workspace, CVX_VornOnlineAccount& account)
{
    workspace.NotifyTools();
    CVX_VornShareProjectDialog(workspace, account).Run();
}
