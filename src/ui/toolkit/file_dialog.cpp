#include "ui/toolkit/file_dialog.h"

#include "imaging/offscreen_bitmap.h"
#include "imaging/readers/media_importer_registry.h"
#include "platform/windows/dialog.h"

#include <utility>

namespace {

// The picture in the file, on white, at the top left of the room.
bool DrawPreview(const std::wstring& path, HDC dc, SIZE room)
{
    const CVX_MediaImporterRegistry* registry = CVX_MediaImporterRegistry::Get();
    const CVX_FilePath file(path);
    const std::unique_ptr<CVX_MediaImporter> importer = registry ? registry->CreateImporterFor(file) : nullptr;
    CVX_Image image;
    if (importer)
        importer->enough_pixels = std::max(room.cx, room.cy);
    if (!importer || !importer->Open(file) || !importer->ReadImage(image, 32))
        return false;
    image.Resize(room.cx, room.cy, true);
    CVX_OffscreenBitmap bitmap;
    if (!bitmap.Create(image.width, image.height, 32))
        return false;
    bitmap.Clear(RGB(255, 255, 255));
    image.AlphaBlendToDC(bitmap, 0, 0);
    return BitBlt(dc, 0, 0, image.width, image.height, bitmap.Context(), 0, 0);
}

std::optional<CVX_FileDialogResult> Ask(FileRequest::Kind kind, const CVX_FileDialogParams& params, CVX_Window owner)
{
    FileRequest request;
    request.kind = kind;
    request.owner = owner.GetWindow();
    request.folder = params.folder;
    request.name = params.name;
    request.default_extension = params.default_extension;
    if (params.can_write)
        request.can_write = [&](const std::wstring& name) { return params.can_write(CVX_FilePath(name)); };
    else
        request.is_extension = [](std::wstring_view extension) { return !GetFileType(extension).extensions[0].empty(); };
    CVX_FileFilterList all_files;
    all_files.AddAllFiles();
    request.filters = params.filters.GetFilters().empty() ? all_files.GetFilters() : params.filters.GetFilters();
    request.chosen_filter = static_cast<size_t>(params.initial_filter);
    request.title = params.prompt;
    if (params.with_preview && (kind == FileRequest::Kind::Open || kind == FileRequest::Kind::OpenSeveral))
        request.draw_preview = [&](const std::wstring& path, HDC dc, SIZE room) {
            return (params.draw_preview && params.draw_preview(CVX_FilePath(path), dc, room)) ||
                   DrawPreview(path, dc, room);
        };

    const ModalRun others_wait(owner.HasWindow() ? GetTopLevelWindows() : std::vector<HWND>());
    CVX_FileDialogResult result;
    for (const std::wstring& path : ChooseFiles(request))
        result.paths.emplace_back(path);
    result.chosen_filter = static_cast<int>(request.chosen_filter);
    if (result.paths.empty())
        return std::nullopt;
    return result;
}

} // namespace

std::optional<CVX_FileDialogResult> ChooseFilesToOpen(const CVX_FileDialogParams& params, CVX_Window owner)
{
    return Ask(params.several_files ? FileRequest::Kind::OpenSeveral : FileRequest::Kind::Open, params, owner);
}

std::optional<CVX_FileDialogResult> ChooseFileToSave(const CVX_FileDialogParams& params, CVX_Window owner)
{
    return Ask(FileRequest::Kind::Save, params, owner);
}

std::optional<CVX_FilePath> ChooseFolder(const CVX_FileDialogParams& params, CVX_Window owner)
{
    std::optional<CVX_FileDialogResult> result = Ask(FileRequest::Kind::Folder, params, owner);
    if (!result)
        return std::nullopt;
    return std::move(result->paths.front());
}
