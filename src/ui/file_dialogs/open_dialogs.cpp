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
    constexpr uint64_t largest_drawing = 4 << 20; // the dialog waits while it is read
    if (file.HasExtension({L"svg", L"svgz", L"mtc"}) && ReadFilePart(file.GetPath(), largest_drawing, 1))
        return false;
    CVX_GraphicsContext surface;
    if (!surface.Create(room.cx, room.cy, SurfaceKind::Window))
        return false;
    surface.FillAll(RGB(255, 255, 255));
    const DrawFlags look = DrawStrokes | (GetPreferences().show_svg_preview_outlines ? StrokeInLayerColor : DrawFills);
    if (!DrawFilePreview(file, surface, look))
        return false;
    surface.BlitToDC(0, 0, dc, 0, 0, room.cx, room.cy);
    return true;
}

std::optional<CVX_FilePath> ChooseOneFile(std::initializer_list<std::wstring_view> kinds, std::wstring& folder,
                                          HWND owner)
{
    CVX_FileDialogParams params{
        .folder = folder, .draw_preview = DrawMarkedFile, .with_preview = !GetPreferences().disable_open_preview};
    for (const std::wstring_view kind : kinds)
        params.filters.AddFileType(kind);
    params.filters.AddAllReadable();
    params.filters.AddAllFiles();
    const std::optional<CVX_FileDialogResult> chosen = ChooseFilesToOpen(params, owner);
    if (!chosen)
        return std::nullopt;
    folder = chosen->paths.front().GetFolder();
    return chosen->paths.front();
}

} // namespace

std::optional<CVX_FilePath> ChooseProjectToOpen(HWND owner)
{
    static std::wstring folder = GetAppFolderSet().my_projects.GetPath();
    return ChooseOneFile({L"*.plenar", L"*.vtel5", L"*.vtel4", L"*.vtel3", L"*.vtel2", L"*.vtel"}, folder, owner);
}

std::optional<CVX_FilePath> ChooseFileToImport(HWND owner)
{
    // Without a folder GTK shows its recent files, where it drops keys of a path that is typed.
    static std::wstring folder = SHGetSpecialFolderPathW(CSIDL_PERSONAL);
    return ChooseOneFile({L"*.svg",   L"*.svgz",  L"*.pdf",   L"*.ai",   L"*.eps",  L"*.dxf",    L"*.dwg",
                          L"*.plt",   L"*.fcm",   L"*.gsd",   L"*.mtc",  L"*.wpc",  L"*.plenar", L"*.vtel5",
                          L"*.vtel4", L"*.vtel3", L"*.vtel2", L"*.vtel", L"*.vorn", L"*.png",    L"*.jpg",
                          L"*.bmp",   L"*.gif",   L"*.tiff",  L"*.pes",  L"*.pec",  L"*.jef",    L"*.sew",
                          L"*.dst",   L"*.exp",   L"*.vip",   L"*.hus",  L"*.xxx"},
                         folder, owner);
}
