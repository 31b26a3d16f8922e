// Files that come onto the page: chosen in the import dialog, dropped on the window, or handed over by another program.
#include "resources/strings/importing.h"
#include "document/pictures/image_object.h"
#include "document/pictures/photograph_size.h"
#include "formats/import/import_formats.h"
#include "formats/native/digi_file.h"
#include "foundation/app_folders.h"
#include "foundation/encodings/zip_reader.h"
#include "foundation/file_types.h"
#include "platform/system/cancel.h"
#include "platform/system/disk_call.h"
#include "platform/system/parallel.h"
#include "platform/system/text.h"
#include "resources/strings/main_window.h"
#include "ui/file_dialogs/left_out_message.h"
#include "ui/file_dialogs/part_choice_dialog.h"
#include "ui/library/account/online_services.h"
#include "ui/library/library_window.h"
#include "ui/main_window/main_window.h"
#include "ui/main_window/traced_picture.h"
#include "ui/toolkit/message_box.h"
#include "ui/toolkit/progress_hud.h"
#include "ui/workspace/edit_scope.h"
#include "ui/workspace/unreadable_file.h"
#include "undo/project_action.h"
#include "undo/undo_items.h"

#include <algorithm>

// ---- On the worker ----

static ImportedDrawing ReadPicture(const CVX_FilePath& file, const CVX_VornProject& project)
{
    auto image = std::make_unique<CVX_VornObjectImage>();
    if (!image->SetPictureFromFile(file))
        return {};
    FitPhotograph(*image, image->dpi_x, project);
    return {std::move(image)};
}

static ImportedDrawing ReadDrawing(const ImportFormat& format, const CVX_FilePath& file, int option,
                                   const CVX_VornProject& project)
{
    ImportedDrawing drawing = format.read(file, option);
    if (drawing.object && drawing.page && !drawing.frame) {
        const double width = drawing.object->GetWidth();
        ShrinkOntoMat(*drawing.object, project, *drawing.page); // layers of one set keep their proportions
        drawing.left_out.Set(LeftOut::Scale, drawing.object->GetWidth() < width);
    }
    return drawing;
}

// Else the window would stand still while it draws them first.
static ImportedDrawing PreparePictures(ImportedDrawing drawing)
{
    ObjectLinks pictures;
    if (drawing.object)
        drawing.object->CollectImages(pictures);
    for (CVX_VornObject* picture : pictures) {
        if (!IsCancelled())
            dynamic_cast<CVX_VornObjectImage&>(*picture).PrepareForCanvas();
    }
    return drawing;
}

// ---- On the page ----

static void ShowFailure(CVX_Window owner, const CVX_FilePath& file, ImportFailure failure)
{
    const auto show = [&](TextId text) { ShowErrorMessageById(owner, text::Error, text, file.GetFileName()); };
    switch (failure) {
    case ImportFailure::Locked: return show(text::FileIsLocked);
    case ImportFailure::NoDwgReader: return show(text::ThisIsADWGDrawingAnd);
    case ImportFailure::UnreadableDwg: return show(text::TheDrawingIsDamagedOrOf);
    case ImportFailure::Unreadable: return ShowUnreadableFile(owner, file);
    }
}

bool MainWindow::AddTaskResult(const CVX_FilePath& file, const std::function<ImportedDrawing()>& task,
                               const std::function<void(EditScope&)>& in_its_step)
{
    NotifyTools();
    ImportedDrawing drawing;
    return RunWorker({.parent = *this, .can_cancel = true}, [&] { drawing = PreparePictures(task()); }) &&
           AddDrawing(file, std::move(drawing), in_its_step);
}

bool MainWindow::AddDrawing(const CVX_FilePath& file, ImportedDrawing result,
                            const std::function<void(EditScope&)>& in_its_step)
{
    EditScope edit{*this, text::AddShape, Record::Items};
    CVX_VornObject* added = AddObject(std::move(result.object), AddFlag::InView | AddFlag::NoUndo | AddFlag::NoRedraw);
    if (!added) {
        edit.Discard();
        if (result.left_out)
            ShowLeftOut(*this, result.left_out);
        else
            ShowFailure(*this, file, result.failure);
        return false;
    }
    edit.Undo()->ObjectAdded(*added);
    if (in_its_step)
        in_its_step(edit);
    edit.MarkChanged();
    edit.CommitWithoutRedraw();
    UpdateTextObjects();
    if (result.left_out.Has(LeftOut::Scale)) // said once: most drawings from the web have no size
        result.left_out.Set(LeftOut::Scale, !std::exchange(told_of_scale_, true));
    ShowLeftOut(*this, result.left_out, result.missing_fonts);
    return true;
}

bool MainWindow::ImportFileByType(const CVX_FilePath& file, std::wstring_view type, int option)
{
    if (!GetCurrentPage())
        return false;
    if (!RunWorker({.parent = *this, .can_cancel = true}, [&] { AwaitFile(file.GetPath()); }))
        return true;
    const ImportFormat* format = type.starts_with(L"*.") ? FindImportFormat(type.substr(2)) : nullptr;
    if (format && option == 0 && ImportChosenParts(*this, file, *format))
        return true;
    std::optional<Bounds> margins;
    const auto read = [&]() {
        ImportedDrawing drawing = format ? ReadDrawing(*format, file, option, *GetCurrentProject()) : ImportedDrawing();
        if (drawing.object && drawing.frame) {
            constexpr double K = InternalUnitsFactor;
            const Bounds &inner = drawing.object->GetBounds(), &outer = *drawing.frame;
            margins = {(inner.left - outer.left) / K, (inner.top - outer.top) / K, (outer.right - inner.right) / K,
                       (outer.bottom - inner.bottom) / K};
        }
        return drawing;
    };
    AddTaskResult(file, read, [&](EditScope& edit) {
        if (!type.starts_with(L"*.svg"))
            return;
        CVX_VornPage& page = edit.Page();
        edit.Action()->AddItem(std::make_unique<PageMarksItem>(page));
        page.regmark_mode = margins ? RegMarkMode::Margins : RegMarkMode::None;
        page.regmark_margins = margins.value_or(page.regmark_margins);
        page.regmark_drawing = edit.Selection().Objects().front()->GetId();
        RedrawMat(RedrawFlag::Mat);
    });
    return true;
}

// Whether all were added. Each is a step of its own.
bool MainWindow::ImportImageFiles(std::span<const CVX_FilePath> files)
{
    constexpr size_t most_at_once = 4; // a photograph takes hundreds of megabytes
    if (!GetCurrentPage())
        return false;
    NotifyTools();
    std::vector<ImportedDrawing> drawings(files.size());
    const auto read = [&](size_t i) {
        if (!IsCancelled())
            drawings[i] = PreparePictures(ReadPicture(files[i], *GetCurrentProject()));
    };
    if (!RunWorker({.parent = *this, .can_cancel = true}, [&] { ForEachInParallel(files.size(), read, most_at_once); }))
        return false;
    bool all = true;
    for (size_t i = 0; i < files.size(); ++i)
        all &= AddDrawing(files[i], std::move(drawings[i]));
    return all;
}

void MainWindow::ImportPasted(const CVX_FilePath& file, TextId name_id)
{
    if (!GetCurrentPage())
        return;
    const ImportFormat* format = FindImportFormat(file.GetExtension());
    AddTaskResult(file, [&, name = ProgramText(name_id)] {
        ImportedDrawing pasted =
            format ? ReadDrawing(*format, file, 0, *GetCurrentProject()) : ReadPicture(file, *GetCurrentProject());
        if (pasted.object)
            pasted.object->name = name;
        return pasted;
    });
}

bool MainWindow::ImportPngWithOutline(const CVX_FilePath& file)
{
    return GetCurrentPage() &&
           AddTaskResult(file, [&] { return ImportedDrawing{MakePictureWithOutline(file, *GetCurrentProject())}; });
}

bool MainWindow::OpenContentPackage(const CVX_FilePath& file)
{
    CVX_VornDigiFile package;
    return package.LoadFile(file) && package.contents && AddObject(package.contents->LoadDesign(), AddFlag::InView);
}

// ---- By extension ----

void MainWindow::ImportByType(const CVX_FilePath& file)
{
    const FileType& type = GetFileType(file);
    if (!type.uses.Has(FileUse::Import))
        return ShowErrorMessageById(*this, text::Error, text::CantBeOpenedHereTheProgram, file.GetFileName());
    if (type.kind == FileKind::Document)
        OpenLibraryProject(file, true);
    else if (file.HasExtension({L"png"}))
        ImportPngWithOutline(file);
    else
        PlaceFile(file, type);
}

void MainWindow::OnDropFiles(const std::vector<CVX_FilePath>& files, int x, int y)
{
    const auto is_picture = [](const CVX_FilePath& file) {
        const FileType& type = GetFileType(file);
        return type.kind == FileKind::Picture && type.uses.Has(FileUse::Drop);
    };
    if (GetCurrentPage() && std::ranges::all_of(files, is_picture))
        ImportImageFiles(files);
    else
        CVX_VornWorkspaceUI::OnDropFiles(files, x, y);
}

void MainWindow::OpenDroppedFile(const CVX_FilePath& file)
{
    const FileType& type = GetFileType(file);
    if (!type.uses.Has(FileUse::Drop))
        return ShowErrorMessageById(*this, text::Error, text::CantBeOpenedHereTheProgram, file.GetFileName());
    if (type.kind == FileKind::Document)
        OpenProjectFile(file, OpenFlag::AskToSave);
    else
        PlaceFile(file, type);
}

void MainWindow::PlaceFile(const CVX_FilePath& file, const FileType& type)
{
    switch (type.kind) {
    case FileKind::Drawing: ImportFileByType(file, Format(L"*.%s", type.extensions[0])); break;
    case FileKind::Picture: ImportImageFile(file); break;
    case FileKind::Design:
        if (!OpenContentPackage(file))
            ShowUnreadableFile(*this, file);
        break;
    case FileKind::Order: online_->OpenOrderFile(file); break;
    case FileKind::Archive: ImportZipArchive(file); break;
    default: break;
    }
}

// ---- Archives of the partners' design sites ----

namespace {

// A site's folder is named after its domain, whose first word marks its archives.
const CVX_FilePath* FindSiteFolder(std::wstring name)
{
    std::ranges::transform(name, name.begin(), ToLower);
    for (const CVX_FilePath* folder : {&GetAppFolderSet().design_site, &GetAppFolderSet().second_design_site}) {
        if (name.find(folder->GetFileName(path_no_extension)) != name.npos)
            return folder;
    }
    return nullptr;
}

} // namespace

bool MainWindow::ImportZipArchive(const CVX_FilePath& archive)
{
    CVX_ZipEntryList entries;
    if (!ListZipEntries(archive, entries) || entries.names.empty()) {
        ShowUnreadableFile(*this, archive);
        return false;
    }
    const CVX_FilePath* site = FindSiteFolder(archive.GetFileName());
    for (auto name = entries.names.begin(); !site && name != entries.names.end(); ++name)
        site = FindSiteFolder(name->substr(0, name->find(L'/')));
    if (!site) {
        ShowErrorMessageById(*this, text::Error, text::CantBeOpenedHereTheProgram, archive.GetFileName());
        return false;
    }

    site->CreateFolder();
    CVX_FilePath folder = *site;
    if (!entries.GetCommonPrefix()) {
        folder.CombineFolder(GetSafeFileName(archive.GetFileName(path_no_extension)).value_or(L"_"), *site);
        folder.CreateFolder();
    }
    bool unpacked = false;
    std::wstring failed = archive.GetFileName();
    RunWorker({.parent = *this}, [&] { unpacked = UnzipArchive(archive, folder, true, &failed); });
    if (!unpacked) {
        folder.RemoveFolder(); // when nothing is in it
        site->RemoveFolder();
        ShowErrorMessageById(*this, text::Error, text::CouldNotBeUnpacked, failed);
        return false;
    }
    if (CVX_FilePath inner; entries.GetCommonPrefix() &&
                            inner.CombineFolder(entries.names[0].substr(0, entries.names[0].find(L'/')), *site) &&
                            inner.IsFolder())
        folder = inner;
    library_window_->ShowFolder(folder);
    return true;
}

// ---- From other programs ----

void MainWindow::OnHandedOver(uint32_t code, std::string_view data)
{
    constexpr size_t most_waiting = 100;
    std::wstring text = FromUtf16(data.substr(0, data.size() & ~size_t{1}));
    text.resize(std::wstring_view(text.c_str()).size());
    if (handed_over_.size() < most_waiting)
        handed_over_.emplace_back(static_cast<HandOver>(code), std::move(text));
    TakeHandedOverFiles();
}

// They wait while the user is at something: a dialog relies on the page that it was opened for.
void MainWindow::TakeHandedOverFiles()
{
    hand_over_timer_.Stop();
    while (!handed_over_.empty() && !IsBusy()) {
        const auto [code, text] = std::move(handed_over_.front());
        handed_over_.pop_front();
        CVX_FilePath file(text);
        if (code == HandOver::ImportByName && GetSafeFileName(text) == text)
            file.CombineFolder(text + L".svg", GetImportFolder());
        else if (code != HandOver::Open && code != HandOver::Import)
            continue;
        if (!file.Exists())
            continue;
        BringToTop();
        if (code == HandOver::Open)
            OpenProjectFile(file, OpenFlag::AskToSave);
        else
            ImportFileByType(file, L"*.svg");
    }
    if (!handed_over_.empty())
        hand_over_timer_.Once(250);
}
