/*
 * Runs the file dialog for opening and for importing, and draws the preview of the marked file.
 * Both public functions pass their own remembered folder to ChooseOneFile, which builds the
 * filters and updates that folder after a choice. The file dialog calls DrawMarkedFile back for
 * its preview.
 */
#include "ui/file_dialogs/open_dialogs.h"

#include "foundation/app_folders.h"
#include "foundation/settings/preferences.h"
#include "imaging/graphics_context.h"
#include "platform/drawing/drawing.h"
#include "platform/system/files.h"
#include "platform/system/folders.h"
#include "ui/toolkit/file_dialog.h"
#include "ui/workspace/file_preview.h"

namespace {

bool DrawMarkedFile(const CVX_FilePath& file, HDC dc, SIZE room)
{
    constexpr uint64_t largest_drawing = 4 << 20; // others would be drawn too late
    // 4 << 20 is 4,194,304. Asking for a single byte at that position tells whether the file is
    // longer, without reading all of it.
    if (GetFileType(file).uses.Has(FileUse::Preview) && ReadFilePart(file.GetPath(), largest_drawing, 1))
        return false;
    CVX_GraphicsContext surface;
    if (!surface.Create(room.cx, room.cy, SurfaceKind::Window))
        return false;
    // The drawing needn't cover the whole room, so the ground is painted first.
    surface.FillAll(RGB(255, 255, 255));
    // Strokes are drawn in either case; the preference replaces the fills with strokes in the
    // layer color.
    const DrawFlags look = DrawStrokes | (GetPreferences().show_svg_preview_outlines ? StrokeInLayerColor : DrawFills);
    if (!DrawFilePreview(file, surface, look))
        return false;
    // Copied only when complete, so a failed preview leaves the target untouched.
    surface.BlitToDC(0, 0, dc, 0, 0, room.cx, room.cy);
    return true;
}

// The folder goes in as the starting place and comes back changed only after a choice; cancelling
// keeps it.
std::optional<CVX_FilePath> ChooseOneFile(FileUse use, std::wstring& folder, CVX_Window owner)
{
    CVX_FileDialogParams params{
        .folder = folder, .draw_preview = DrawMarkedFile, .with_preview = !GetPreferences().disable_open_preview};
    for (const FileType& type : GetFileTypes()) {
        if (type.uses.Has(use) && !type.name.empty())
            params.filters.AddFileType(type);
    }
    params.filters.AddAllReadable();
    params.filters.AddAllFiles();
    const std::optional<CVX_FileDialogResult> chosen = ChooseFilesToOpen(params, owner);
    if (!chosen)
        return std::nullopt;
    folder = chosen->paths.front().GetFolder();
    return chosen->paths.front();
}

} // namespace

std::optional<CVX_FilePath> ChooseProjectToOpen(CVX_Window owner)
{
    // Set on the first call only, then kept until the program ends.
    static std::wstring folder = GetAppFolderSet().my_projects.GetPath();
    return ChooseOneFile(FileUse::Open, folder, owner);
}

std::optional<CVX_FilePath> ChooseFileToImport(CVX_Window owner)
{
    // Without a folder GTK shows its recent files, where it drops keys of a path that is typed.
    static std::wstring folder = SHGetSpecialFolderPathW(CSIDL_PERSONAL);
    return ChooseOneFile(FileUse::Import, folder, owner);
}
