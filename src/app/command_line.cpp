#include "app/command_line.h"

#include "foundation/app_folders.h"
#include "foundation/file_types.h"
#include "platform/system/files.h"
#include "platform/system/text.h"

#include <filesystem>

namespace {

CVX_FilePath AbsolutePath(const std::wstring& path)
{
    std::error_code error;
    const std::filesystem::path absolute = std::filesystem::absolute(NativePath(path), error);
    return CVX_FilePath(error ? path : FromUtf8(absolute.lexically_normal().string()));
}

} // namespace

std::optional<StartRequest> ReadCommandLine(const std::vector<std::wstring>& arguments)
{
    if (arguments.size() == 1) {
        const CVX_FilePath file = AbsolutePath(arguments[0]);
        if (!arguments[0].empty() && file.Exists() && GetFileType(file).uses.Has(FileUse::Open))
            return StartRequest{StartRequest::Kind::Open, file};
    } else if (arguments.size() >= 2 && arguments[0] == L"/o") {
        return StartRequest{StartRequest::Kind::Open, AbsolutePath(arguments[1])};
    } else if (arguments.size() >= 2 && arguments[0] == L"/i" && arguments[1].find(L'/') == std::wstring::npos) {
        CVX_FilePath drawing;
        drawing.CombineFolder(arguments[1] + L".svg", GetImportFolder());
        return StartRequest{StartRequest::Kind::ImportDrawing, drawing};
    }
    return std::nullopt;
}
