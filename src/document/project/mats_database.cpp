#include "document/project/mats_database.h"

#include "platform/system/files.h"
#include "platform/system/text.h"

#include <sqlite3.h>

namespace {

struct FinishStatement {
    void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
};

// For LIKE with the escape character "\": the text anywhere, none of its characters with a meaning of its own
std::string AnywherePattern(std::wstring_view text)
{
    std::string pattern = "%";
    for (const char character : ToUtf8(text)) {
        if (character == '%' || character == '_' || character == '\\')
            pattern += '\\';
        pattern += character;
    }
    return pattern + "%";
}

} // namespace

void CloseDatabase::operator()(sqlite3* database) const
{
    sqlite3_close(database);
}

bool OpenMatsDatabase(MatsDatabase& database, const CVX_FilePath& data_folder)
{
    if (database)
        return true;
    CVX_FilePath file;
    file.CombineFolder(L"Mats.dat", data_folder);
    const bool was_there = file.Exists();
    sqlite3* opened = nullptr;
    const int result = sqlite3_open(NativePath(file.GetPath()).c_str(), &opened);
    MatsDatabase owned(opened); // also when it failed
    if (result != SQLITE_OK)
        return false;
    database = std::move(owned);
    if (was_there)
        sqlite3_exec(database.get(), "PRAGMA journal_mode = WAL", nullptr, nullptr, nullptr);
    return was_there;
}

std::optional<std::vector<CanvasDesignSize>> LoadMatSizes(const MatsDatabase& database, std::wstring_view canvas_name,
                                                          std::wstring_view variant_name)
{
    sqlite3_stmt* prepared = nullptr;
    const int result = sqlite3_prepare_v2(database.get(),
                                          "SELECT sz,w,h FROM mat_sz JOIN mats ON mats.mat_id=mat_sz.mat_id "
                                          "WHERE mats.name=? AND mat_sz.v LIKE ? ESCAPE '\\'",
                                          -1, &prepared, nullptr);
    const std::unique_ptr<sqlite3_stmt, FinishStatement> statement(prepared);
    if (result != SQLITE_OK)
        return std::nullopt;
    const std::string name = ToUtf8(canvas_name);
    const std::string variant = AnywherePattern(variant_name);
    sqlite3_bind_text(prepared, 1, name.data(), static_cast<int>(name.size()), SQLITE_STATIC);
    sqlite3_bind_text(prepared, 2, variant.data(), static_cast<int>(variant.size()), SQLITE_STATIC);

    std::vector<CanvasDesignSize> sizes;
    while (sqlite3_step(prepared) == SQLITE_ROW) {
        const auto* size_name = reinterpret_cast<const char*>(sqlite3_column_text(prepared, 0));
        sizes.push_back({FromUtf8(size_name ? size_name : ""), sqlite3_column_double(prepared, 1),
                         sqlite3_column_double(prepared, 2)});
    }
    return sizes;
}
