#include "foundation/database.h"

#include "foundation/file_path.h"
#include "foundation/log_file.h"
#include "platform/system/file_bytes.h"
#include "platform/system/files.h"
#include "platform/system/text.h"

#include <sqlite3.h>
#include <vector>

namespace {

constexpr int ChangesAtATime = 256; // then other copies get their turn

struct Finalize {
    void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
};

bool Bind(sqlite3_stmt* statement, Database::Values values)
{
    int index = 0;
    for (const auto& value : values) {
        int result;
        if (const int64_t* number = std::get_if<int64_t>(&value)) {
            result = sqlite3_bind_int64(statement, ++index, *number);
        } else {
            const std::string text = ToFileBytes(std::get<std::wstring_view>(value));
            result = sqlite3_bind_text64(statement, ++index, text.data(), text.size(), SQLITE_TRANSIENT, SQLITE_UTF8);
        }
        if (result != SQLITE_OK)
            return false;
    }
    return true;
}

// "%" stands for any characters, "_" for one.
bool IsLike(std::wstring_view text, std::wstring_view pattern)
{
    size_t at = 0, wanted = 0, after_star = pattern.npos, tried = 0;
    while (at < text.size()) {
        if (wanted < pattern.size() && pattern[wanted] == L'%') {
            after_star = ++wanted;
            tried = at;
        } else if (wanted < pattern.size() &&
                   (pattern[wanted] == L'_' || ToLower(pattern[wanted]) == ToLower(text[at]))) {
            ++at;
            ++wanted;
        } else if (after_star != pattern.npos) {
            wanted = after_star;
            at = ++tried;
        } else {
            return false;
        }
    }
    return pattern.find_first_not_of(L'%', wanted) == pattern.npos;
}

void Like(sqlite3_context* context, int, sqlite3_value** values) // the pattern comes first
{
    const auto text_of = [](sqlite3_value* value) {
        const auto* text = reinterpret_cast<const char*>(sqlite3_value_text(value));
        return FromUtf8(text ? text : "");
    };
    sqlite3_result_int(context, IsLike(text_of(values[1]), text_of(values[0])));
}

} // namespace

std::wstring Database::Row::GetText(int column) const
{
    const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement_, column));
    return FromFileBytes(text ? text : "");
}

int64_t Database::Row::GetInt(int column) const
{
    return sqlite3_column_int64(statement_, column);
}

double Database::Row::GetDouble(int column) const
{
    return sqlite3_column_double(statement_, column);
}

Database::Batch::~Batch()
{
    if (--database_.batches_ > 0)
        return;
    database_.Commit();
    database_.is_locked_ = false;
}

void Database::Close::operator()(sqlite3* connection) const
{
    sqlite3_close(connection);
}

bool Database::Open(const CVX_FilePath& file)
{
    sqlite3* opened = nullptr;
    const int result = sqlite3_open(NativePath(file.GetPath()).c_str(), &opened);
    connection_.reset(opened); // also when it failed
    if (result != SQLITE_OK)
        connection_.reset();
    if (IsOpen()) {
        sqlite3_busy_timeout(opened, DatabaseBusyTimeout);
        sqlite3_create_function(opened, "like", 2, SQLITE_UTF8 | SQLITE_DETERMINISTIC, nullptr, Like, nullptr, nullptr);
    }
    return IsOpen();
}

bool Database::OpenTable(const CVX_FilePath& file, const std::string& table, const char* creation)
{
    if (!Open(file))
        return false;
    if (!IsDamaged() && !HasOtherColumns(table, creation))
        return NeedTable(table, creation);
    connection_.reset();
    const std::wstring aside = file.GetPath() + L".damaged";
    for (const wchar_t* part : {L"", L"-wal", L"-shm"}) {
        if (CVX_FilePath old(file.GetPath() + part); old.Exists() && !old.MoveTo(CVX_FilePath(aside + part), true))
            return false;
    }
    if (!Open(file) || !NeedTable(table, creation))
        return false;
    Database damaged;
    std::vector<std::pair<std::string, std::string>> tables;
    if (damaged.Open(CVX_FilePath(aside))) {
        damaged.Query("SELECT name,sql FROM sqlite_master WHERE type='table' AND name NOT LIKE 'sqlite%'", {},
                      [&](const Row& row) { tables.emplace_back(ToUtf8(row.GetText(0)), ToUtf8(row.GetText(1))); });
    }
    for (const auto& [name, statement] : tables) {
        if (NeedTable(name, statement.c_str()))
            CopyTable(damaged, name);
    }
    return true;
}

// Not when it is only locked
bool Database::IsDamaged()
{
    bool is_sound = true;
    if (Query("PRAGMA quick_check(1)", {}, [&](const Row& row) { is_sound = row.GetText(0) == L"ok"; }))
        return !is_sound;
    const int error = sqlite3_errcode(connection_.get()) & 0xFF;
    return error == SQLITE_CORRUPT || error == SQLITE_NOTADB;
}

bool Database::HasOtherColumns(const std::string& table, const char* creation)
{
    const auto list_columns = [&](Database& database) {
        std::wstring names;
        database.Query("PRAGMA table_info(" + table + ")", {}, [&](const Row& row) { names += row.GetText(1) + L','; });
        return names;
    };
    Database model;
    const std::wstring columns = list_columns(*this);
    return !columns.empty() && model.Open(CVX_FilePath(L":memory:")) && model.Change(creation) &&
           columns != list_columns(model);
}

bool Database::NeedTable(const std::string& table, const char* creation)
{
    const auto is_there = [&] {
        bool found = false;
        Query("SELECT name FROM sqlite_master WHERE type='table' AND name='" + table + "'", {},
              [&](const Row&) { found = true; });
        return found;
    };
    return is_there() || Change(creation) || is_there(); // another copy may have been quicker
}

// A query ends at the first damaged page, so the rows are read from both ends.
void Database::CopyTable(Database& damaged, const std::string& table)
{
    std::string columns, values;
    Query("PRAGMA table_info(" + table + ")", {}, [&](const Row& row) {
        const std::string name = ToUtf8(row.GetText(1));
        columns += (columns.empty() ? "" : ",") + name;
        values += (values.empty() ? "quote(" : "||','||quote(") + name + ")";
    });
    const Batch batch(*this);
    for (const char* order : {" ORDER BY rowid", " ORDER BY rowid DESC"}) {
        damaged.Query("SELECT " + values + " FROM " + table + order, {}, [&](const Row& row) {
            Change("INSERT OR IGNORE INTO " + table + " (" + columns + ") VALUES (" + ToFileBytes(row.GetText(0)) +
                   ")");
        });
    }
}

bool Database::Query(const std::string& statement, Values values, const std::function<void(const Row&)>& on_row)
{
    if (!IsOpen())
        return false;
    sqlite3_stmt* prepared = nullptr;
    int result = sqlite3_prepare_v2(connection_.get(), statement.c_str(), -1, &prepared, nullptr);
    const std::unique_ptr<sqlite3_stmt, Finalize> owner(prepared);
    if (result == SQLITE_OK && Bind(prepared, values)) {
        while ((result = sqlite3_step(prepared)) == SQLITE_ROW) {
            if (on_row)
                on_row(Row(prepared));
        }
    }
    if (result != SQLITE_DONE && debug_log)
        debug_log->Write("sqlerr: %s", FromUtf8(sqlite3_errmsg(connection_.get())));
    return result == SQLITE_DONE;
}

bool Database::Change(const std::string& statement, Values values)
{
    if (batches_ == 0)
        return Query(statement, values);
    if (batched_changes_ == 0 && !is_locked_)
        is_locked_ = !Query("BEGIN IMMEDIATE");
    if (is_locked_)
        return false;
    const bool done = Query(statement, values);
    return (++batched_changes_ < ChangesAtATime || Commit()) && done;
}

bool Database::Commit()
{
    if (batched_changes_ == 0)
        return true;
    batched_changes_ = 0;
    if (Query("COMMIT"))
        return true;
    Query("ROLLBACK");
    return false;
}
