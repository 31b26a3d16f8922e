#include "document/project/mats_database.h"

namespace {

// For LIKE with the escape character "\": the text anywhere, none of its characters with a meaning of its own
std::wstring AnywherePattern(std::wstring_view text)
{
    std::wstring pattern = L"%";
    for (const wchar_t character : text) {
        if (character == L'%' || character == L'_' || character == L'\\')
            pattern += L'\\';
        pattern += character;
    }
    return pattern + L"%";
}

} // namespace

bool OpenMatsDatabase(Database& database, const CVX_FilePath& data_folder)
{
    if (database.IsOpen())
        return true;
    CVX_FilePath file;
    file.CombineFolder(L"Mats.dat", data_folder);
    const bool was_there = file.Exists();
    if (!database.Open(file))
        return false;
    if (was_there)
        database.Query("PRAGMA journal_mode = WAL");
    return was_there;
}

std::optional<std::vector<CanvasDesignSize>> LoadMatSizes(Database& database, std::wstring_view canvas_name,
                                                          std::wstring_view variant_name)
{
    std::vector<CanvasDesignSize> sizes;
    const auto add = [&](const Database::Row& row) {
        sizes.push_back({row.GetText(0), row.GetDouble(1), row.GetDouble(2)});
    };
    if (!database.Query("SELECT sz,w,h FROM mat_sz JOIN mats ON mats.mat_id=mat_sz.mat_id "
                        "WHERE mats.name=? AND mat_sz.v LIKE ? ESCAPE '\\'",
                        {canvas_name, AnywherePattern(variant_name)}, add))
        return std::nullopt;
    return sizes;
}
