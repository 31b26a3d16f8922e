#include "formats/export/fcm_batch.h"

#include "formats/export/fcm_exporter.h"
#include "formats/svg/importer.h"
#include "foundation/file_names.h"
#include "platform/system/text.h"

#include <algorithm>

namespace {

bool CreateFolders(const CVX_FilePath& folder)
{
    const CVX_FilePath above(folder.GetFolder());
    return folder.IsFolder() ||
           (above.GetPath().size() < folder.GetPath().size() && CreateFolders(above) && folder.CreateFolder());
}

std::wstring InSmallLetters(std::wstring text)
{
    std::ranges::transform(text, text.begin(), ToLower);
    return text;
}

} // namespace

std::wstring GetPathBelow(const CVX_FilePath& root, const CVX_FilePath& file)
{
    std::wstring start = root.GetPath();
    AddBackslash(start);
    const std::wstring& path = file.GetPath();
    const bool is_below =
        !root.IsEmpty() && path.starts_with(start) && path.find(L"/../", start.size() - 1) == path.npos;
    return is_below ? path.substr(start.size()) : file.GetFileName();
}

FcmBatchConverter::FcmBatchConverter(CVX_FilePath output_folder, bool preserve_folder_structure)
    : output_folder_(std::move(output_folder)), preserve_folder_structure_(preserve_folder_structure)
{
}

CVX_FilePath FcmBatchConverter::MakeOutputPath(const CVX_FilePath& root, const CVX_FilePath& file)
{
    CVX_FilePath output;
    output.CombineFolder(preserve_folder_structure_ ? GetPathBelow(root, file) : file.GetFileName(), output_folder_);
    output.SetExtension(L"fcm");
    const CVX_FilePath first_choice = output;
    for (int number = 2; !given_.insert(InSmallLetters(output.GetPath())).second; ++number)
        output = NumberFile(first_choice, number);
    return output;
}

bool FcmBatchConverter::ConvertFile(const CVX_FilePath& file, const CVX_FilePath& output)
{
    const ObjectPtr drawing = file.HasExtension({L"svg", L"svgz"}) ? ImportSvg(file, 0).object : nullptr;
    return drawing && CreateFolders(CVX_FilePath(output.GetFolder())) &&
           CVX_VornObjectExporterFcm::ExportObject(*drawing, output);
}
