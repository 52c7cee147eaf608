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

// What all processes of the machine share, in one SQLite database in its folder. The first process to come
// creates it.
//
//     database::run("UPDATE session SET locked = ? WHERE id = ?", true, id);
//     for (auto rows = database::query("SELECT id, station FROM session"); rows.next();) {
//         const auto [id, station] = rows.values<DWORD, std::wstring>();
//     }
//
// Every statement is atomic by itself; several belong together in a Transaction. A process killed at any
// point leaves what it had committed, and its locks go with it. Who writes while it still reads rows does
// both in one Transaction: without it he fails when another process has written meanwhile. A process has one
// connection, which a thread holds from the start of a statement or a transaction to its end: keep both
// short, and wait for nothing meanwhile. Tables are declared in Schema.cpp.
namespace database {

using Blob = std::vector<std::uint8_t>;

// Thrown by everything here. It stays inside platform/: the system's functions report it with errorCodeOf.
class Error : public std::runtime_error {
public:
    Error(const std::string& what, DWORD code) : std::runtime_error(what), _code(code) {}

    DWORD code() const { return _code; }

private:
    const DWORD _code;
};

// The code that `work` returns, or that of the database error which ended it.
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

// The result of a query. Text columns read as std::string or std::wstring, NULL as an empty std::optional.
class Rows {
public:
    Rows(std::unique_lock<std::recursive_mutex> connection, std::string_view sql);
    Rows(Rows&& other) noexcept;
    Rows& operator=(Rows&&) = delete;
    ~Rows();

    // Moves to the next row, at first to the first one. False when there is none.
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

    // The first columns of the row at once.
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

// Takes this process's connection for the calling thread; opens it when there is none yet.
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

// Runs one statement to its end and returns how many rows it changed.
template <typename... Argument>
int run(std::string_view sql, const Argument&... arguments) {
    auto rows = query(sql, arguments...);
    while (rows.next()) continue;
    return changedRows();
}

// Like run, and returns the number of the new row.
template <typename... Argument>
std::int64_t insert(std::string_view sql, const Argument&... arguments) {
    auto rows = query(sql, arguments...);
    while (rows.next()) continue;
    return lastRow();
}

// Several statements, without arguments and results.
void runScript(const char* sql);

// Statements that happen together or not at all: without commit() they are undone. No other process writes
// meanwhile, so what is read inside stays true until the end. May be nested. A process must not fork inside
// of one.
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
