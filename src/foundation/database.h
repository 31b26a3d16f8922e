// An SQLite file. Several running copies of the program may have it open; each connection belongs to one thread.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <variant>

class CVX_FilePath;
struct sqlite3;
struct sqlite3_stmt;

// How long a statement waits for another copy's writing to end, in milliseconds
inline int DatabaseBusyTimeout = 3000;

class Database {
public:
    using Values = std::initializer_list<std::variant<std::wstring_view, int64_t>>; // for the "?" of a statement

    class Row {
    public:
        explicit Row(sqlite3_stmt* statement) : statement_(statement) {}
        std::wstring GetText(int column) const; // empty for NULL
        int64_t GetInt(int column) const;
        double GetDouble(int column) const;

    private:
        sqlite3_stmt* statement_;
    };

    // Changes made while it lives are written some hundred at a time, which is many times quicker. When the file turns
    // out to be locked, they all fail after one wait.
    class Batch {
    public:
        explicit Batch(Database& database) : database_(database) { ++database_.batches_; }
        ~Batch();
        Batch(const Batch&) = delete;
        Batch& operator=(const Batch&) = delete;

    private:
        Database& database_;
    };

    bool Open(const CVX_FilePath& file); // makes a missing one
    bool IsOpen() const { return connection_ != nullptr; }

    // Makes the table when it is missing. A damaged file, or one whose table has other columns, is put aside, its name
    // with ".damaged" behind it, and what can still be read of its tables goes into a new one.
    bool OpenTable(const CVX_FilePath& file, const std::string& table, const char* creation);

    bool HasOtherColumns(const std::string& table, const char* creation); // than that makes; false for a missing one
    bool NeedTable(const std::string& table, const char* creation);       // makes a missing one

    // True only when the statement ran to its end. LIKE takes small and capital letters of all scripts as the same.
    bool Query(const std::string& statement, Values values = {}, const std::function<void(const Row&)>& on_row = {});
    bool Change(const std::string& statement, Values values = {});

private:
    struct Close {
        void operator()(sqlite3* connection) const;
    };
    bool Commit();
    bool IsDamaged();
    void CopyTable(Database& damaged, const std::string& table);

    std::unique_ptr<sqlite3, Close> connection_;
    int batches_ = 0;
    int batched_changes_ = 0;
    bool is_locked_ = false; // for the rest of the batch
};
