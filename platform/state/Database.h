#pragma once

#include <sqlite3.h>

#include <cstdint>
#include <mutex>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

#include "platform/state/MachineFolder.h"
#include "winerror.h"

namespace platform {

// The data that all processes of the machine share, in a SQLite database in its folder. The first process
// creates it.
//
//     database::run("UPDATE session SET locked = ? WHERE id = ?", true, id);
//     for (auto rows = database::query("SELECT id, station FROM session"); rows.next();) {
//     const auto [id, station] = rows.values<DWORD, std::wstring>();
//     }
//
// Each statement is atomic. Use a Transaction for several that belong together, and for writing while you
// still read rows: otherwise the write fails when another process has written meanwhile. If a process is
// killed, its committed changes stay and its locks are released.
//
// A process has one connection. A thread holds it during a statement or a transaction, so keep both short and
// don't wait inside. The tables are declared in Schema.cpp.
namespace database {

using Blob = std::vector<std::uint8_t>;

// Thrown by all functions here. It never leaves platform/: the functions of Windows report it with
// errorCodeOf.
class Error : public std::runtime_error {
public:
    Error(const std::string& what, DWORD code) : std::runtime_error(what), _code(code) {}

    DWORD code() const { return _code; }

private:
    const DWORD _code;
};

// Returns the result of `work`, or the code of the database error that has ended it.
template <typename Work>
DWORD errorCodeOf(Work&& work) {
    try {
        return work();
    } catch (const Error& error) {
        return error.code();
    }
}

template <typename T>
constexpr bool isOptional = false;
template <typename T>
constexpr bool isOptional<std::optional<T>> = true;

// The result of a query. Read text columns as std::string or std::wstring, and NULL as an empty
// std::optional.
class Rows {
public:
    Rows(std::unique_lock<std::recursive_mutex> connection, std::string_view sql);
    Rows(Rows&& other) noexcept;
    Rows& operator=(Rows&&) = delete;
    ~Rows();

    // Moves to the next row. The first call moves to the first row. Returns false when there is none.
    bool next();

    template <typename T>
    T get(int column) const {
        if constexpr (isOptional<T>) {
            return sqlite3_column_type(_statement, column) == SQLITE_NULL
                       ? T()
                       : T(get<typename T::value_type>(column));
        } else if constexpr (std::is_same_v<T, std::string>) {
            return text(column);
        } else if constexpr (std::is_same_v<T, std::wstring>) {
            return wideText(column);
        } else if constexpr (std::is_same_v<T, Blob>) {
            return blob(column);
        } else if constexpr (std::is_floating_point_v<T>) {
            return static_cast<T>(sqlite3_column_double(_statement, column));
        } else {
            return static_cast<T>(sqlite3_column_int64(_statement, column));
        }
    }

    // Reads the first columns of the row.
    template <typename... T>
    std::tuple<T...> values() const {
        return valuesAt<T...>(std::index_sequence_for<T...>());
    }

    void bind(int index, std::nullptr_t);
    void bind(int index, std::int64_t value);
    void bind(int index, double value);
    void bind(int index, std::string_view value);
    void bind(int index, std::wstring_view value);
    void bind(int index, const Blob& value);
    template <typename T, typename = std::enable_if_t<std::is_integral_v<T> || std::is_enum_v<T>>>
    void bind(int index, T value) {
        bind(index, static_cast<std::int64_t>(value));
    }
    template <typename T>
    void bind(int index, const std::optional<T>& value) {
        value ? bind(index, *value) : bind(index, nullptr);
    }

private:
    template <typename... T, std::size_t... Column>
    std::tuple<T...> valuesAt(std::index_sequence<Column...>) const {
        return {get<T>(static_cast<int>(Column))...};
    }

    std::string text(int column) const;
    std::wstring wideText(int column) const;
    Blob blob(int column) const;
    void check(int result) const;

    std::unique_lock<std::recursive_mutex> _connection;
    sqlite3_stmt* _statement;
};

// Locks this process's connection for the calling thread. Opens it at the first call.
std::unique_lock<std::recursive_mutex> connect();
int changedRows();
std::int64_t lastRow();

template <typename... Argument>
Rows query(std::string_view sql, const Argument&... arguments) {
    Rows rows(connect(), sql);
    [[maybe_unused]] int index = 0;
    (rows.bind(++index, arguments), ...);
    return rows;
}

// Runs a statement and returns the number of changed rows.
template <typename... Argument>
int run(std::string_view sql, const Argument&... arguments) {
    auto rows = query(sql, arguments...);
    while (rows.next()) continue;
    return changedRows();
}

// Like run, but returns the number of the new row.
template <typename... Argument>
std::int64_t insert(std::string_view sql, const Argument&... arguments) {
    auto rows = query(sql, arguments...);
    while (rows.next()) continue;
    return lastRow();
}

// Runs several statements without arguments and results.
void runScript(const char* sql);

// A group of statements that takes effect completely or not at all. Without commit() everything is undone.
// Other processes can't write meanwhile, so data that you read stays true until the end. Transactions can be
// nested. Don't fork inside of one.
class Transaction {
public:
    Transaction();
    ~Transaction();
    Transaction(const Transaction&) = delete;
    Transaction& operator=(const Transaction&) = delete;

    void commit();

private:
    std::unique_lock<std::recursive_mutex> _connection;
    const bool _nested;
    bool _open = true;
};

} // namespace database
} // namespace platform
