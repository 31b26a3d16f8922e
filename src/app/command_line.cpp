#include "app/command_line.h"

#include "foundation/app_folders.h"
#include "platform/system/files.h"
#include "platform/system/text.h"

#include <algorithm>
#include <filesystem>

namespace {

constexpr std::wstring_view document_extensions[] = {
    L"vtel",   L"vtel5", L"qd5", L"ypr5", L"ylm5", L"hbtq",  L"xnep",
    L"plenar", L"vtel4", L"qd4", L"ypr4", L"ylm4", L"vtel3", L"vtel2",
};

CVX_FilePath AbsolutePath(const std::wstring& path)
{
    std::error_code error;
    const std::filesystem::path absolute = std::filesystem::absolute(NativePath(path), error);
    return CVX_FilePath(error ? path : FromUtf8(absolute.lexically_normal().string()));
}

bool IsDocument(const CVX_FilePath& file)
{
    const std::wstring extension = file.GetExtension();
    return file.Exists() && std::ranges::any_of(document_extensions, [&](std::wstring_view known) {
               return EqualsIgnoreCase(known, extension);
           });
}

} // namespace

std::optional<StartRequest> ReadCommandLine(const std::vector<std::wstring>& arguments)
{
    if (arguments.size() == 1) {
        const CVX_FilePath file = AbsolutePath(arguments[0]);
        if (!arguments[0].empty() && IsDocument(file))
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
