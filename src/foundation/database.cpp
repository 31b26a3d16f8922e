#include "foundation/database.h"

#include "foundation/file_path.h"
#include "foundation/log_file.h"
#include "platform/system/files.h"
#include "platform/system/text.h"

#include <sqlite3.h>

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
            const std::string text = ToUtf8(std::get<std::wstring_view>(value));
            result = sqlite3_bind_text64(statement, ++index, text.data(), text.size(), SQLITE_TRANSIENT, SQLITE_UTF8);
        }
        if (result != SQLITE_OK)
            return false;
    }
    return true;
}

} // namespace

std::wstring Database::Row::GetText(int column) const
{
    const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement_, column));
    return FromUtf8(text ? text : "");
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
    else
        sqlite3_busy_timeout(opened, DatabaseBusyTimeout);
    return IsOpen();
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
