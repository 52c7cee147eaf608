#include "platform/state/Database.h"

#include <fcntl.h>
#include <pthread.h>
#include <sys/stat.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <new>
#include <random>
#include <thread>
#include <unordered_map>

#include "platform/state/LockFile.h"
#include "platform/state/Schema.h"
#include "text/Text.h"

namespace platform::database {
namespace {

using namespace std::chrono_literals;

// The write lock is only held for moments. A longer wait means that another process was stopped.
constexpr auto longestWait = 30s;

struct Connection {
    std::recursive_mutex mutex;
    sqlite3* database = nullptr;
    std::filesystem::path folder;
    // Prepared statements that are not in use, by their text.
    std::unordered_map<std::string, sqlite3_stmt*> statements;
    // The number of existing rows and transactions. All belong to the thread that holds the mutex.
    int users = 0;
    bool lostInFork = false;
    std::chrono::steady_clock::time_point waitingSince;
};

// Never destroyed: static objects may still use it while the process exits.
Connection& connection() {
    static auto& instance = *new Connection;
    return instance;
}

DWORD systemError(int result) {
    switch (result & 0xFF) {
        case SQLITE_FULL:
            return ERROR_DISK_FULL;
        case SQLITE_PERM:
        case SQLITE_READONLY:
        case SQLITE_CANTOPEN:
            return ERROR_ACCESS_DENIED;
        case SQLITE_BUSY:
        case SQLITE_LOCKED:
            return ERROR_BUSY;
        default:
            return ERROR_GEN_FAILURE;
    }
}

void check(sqlite3* database, int result) {
    if (result == SQLITE_OK || result == SQLITE_ROW || result == SQLITE_DONE) return;
    throw Error(std::string("machine database: ") + sqlite3_errmsg(database), systemError(result));
}

// Waits for a short random time. SQLite's own growing waits would let busy writers block all others.
int waitForOthers(void* data, int attempt) {
    auto& waiting = static_cast<Connection*>(data)->waitingSince;
    const auto now = std::chrono::steady_clock::now();
    if (attempt == 0) waiting = now;
    if (now - waiting > longestWait) return 0;
    thread_local std::minstd_rand random(std::random_device{}());
    std::this_thread::sleep_for(std::chrono::microseconds(50 + random() % 500));
    return 1;
}

void close(Connection& connection) {
    for (const auto& [sql, statement] : connection.statements) sqlite3_finalize(statement);
    connection.statements.clear();
    sqlite3_close(connection.database);
    connection.database = nullptr;
}

// SQLite must not be used across a fork: the child would believe that it holds the parent's locks. So the
// connection is closed before a fork, and both processes open a new one when they need it.
void keepForksApart() {
    static std::once_flag once;
    std::call_once(once, [] {
        pthread_atfork(
            [] {
                connection().mutex.lock();
                if (connection().users == 0) close(connection());
            },
            [] { connection().mutex.unlock(); },
            [] {
                // The thread that holds the mutex does not exist in the child.
                new (&connection().mutex) std::recursive_mutex;
                connection().lostInFork = connection().database != nullptr;
            });
    });
}

int storedVersion() {
    auto rows = query("PRAGMA user_version");
    rows.next();
    return rows.get<int>(0);
}

void open(Connection& connection, const std::filesystem::path& folder) {
    if (folder.is_relative()) {
        throw Error("MACHINE_DIR must be an absolute path, not " + folder.string(), ERROR_PATH_NOT_FOUND);
    }
    keepForksApart();
    // Setting the journal mode fails while other processes use the database, so do it under a lock.
    const LockFile lock("setup");
    lock.lock();
    const auto file = folder / "machine.db";
    // Only the owner may read the database, even in a folder that other users can read. SQLite gives its
    // other files the same rights.
    if (const int made = ::open(file.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR);
        made >= 0) {
        ::close(made);
    }
    const int result =
        sqlite3_open_v2(file.c_str(), &connection.database,
                        SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX, nullptr);
    try {
        if (result != SQLITE_OK) {
            throw Error(
                "there can be no machine in " + folder.string() + ": " + sqlite3_errmsg(connection.database),
                systemError(result));
        }
        connection.folder = folder;
        sqlite3_busy_handler(connection.database, waitForOthers, &connection);
        // Commits survive the end of any process. Only a power failure could lose the last ones.
        runScript("PRAGMA synchronous = NORMAL; PRAGMA foreign_keys = ON;");
        const int version = storedVersion();
        if (version >= schemaVersion()) return;

        runScript("PRAGMA journal_mode = WAL;");
        Transaction transaction;
        updateSchema(version);
        runScript(("PRAGMA user_version = " + std::to_string(schemaVersion())).c_str());
        transaction.commit();
    } catch (...) {
        close(connection);
        throw;
    }
}

} // namespace

std::unique_lock<std::recursive_mutex> connect() {
    auto& shared = connection();
    std::unique_lock lock(shared.mutex);
    if (shared.lostInFork) throw Error("machine database: forked inside a transaction", ERROR_GEN_FAILURE);
    if (shared.users > 0) return lock;

    // A test may change to another machine.
    if (shared.database && shared.folder.native() == machineFolderOf(std::getenv)) return lock;
    if (shared.database) close(shared);
    open(shared, machineFolder());
    return lock;
}

int changedRows() {
    return sqlite3_changes(connection().database);
}
std::int64_t lastRow() {
    return sqlite3_last_insert_rowid(connection().database);
}

void runScript(const char* sql) {
    const auto lock = connect();
    const auto database = connection().database;
    check(database, sqlite3_exec(database, sql, nullptr, nullptr, nullptr));
}

Rows::Rows(std::unique_lock<std::recursive_mutex> locked, std::string_view sql)
    : _connection(std::move(locked)) {
    auto& shared = connection();
    if (const auto kept = shared.statements.find(std::string(sql)); kept != shared.statements.end()) {
        _statement = kept->second;
        shared.statements.erase(kept);
    } else {
        platform::database::check(
            shared.database, sqlite3_prepare_v3(shared.database, sql.data(), static_cast<int>(sql.size()),
                                                SQLITE_PREPARE_PERSISTENT, &_statement, nullptr));
    }
    ++shared.users;
}

Rows::Rows(Rows&& other) noexcept
    : _connection(std::move(other._connection)), _statement(std::exchange(other._statement, nullptr)) {}

Rows::~Rows() {
    if (!_statement) return;
    auto& shared = connection();
    sqlite3_reset(_statement);
    sqlite3_clear_bindings(_statement);
    // The same query may run twice at the same time. Keep only one prepared statement.
    if (!shared.statements.emplace(sqlite3_sql(_statement), _statement).second) sqlite3_finalize(_statement);
    --shared.users;
}

bool Rows::next() {
    const int result = sqlite3_step(_statement);
    check(result);
    return result == SQLITE_ROW;
}

void Rows::bind(int index, std::nullptr_t) {
    check(sqlite3_bind_null(_statement, index));
}
void Rows::bind(int index, std::int64_t value) {
    check(sqlite3_bind_int64(_statement, index, value));
}
void Rows::bind(int index, double value) {
    check(sqlite3_bind_double(_statement, index, value));
}

void Rows::bind(int index, std::string_view value) {
    // A null pointer would store NULL.
    check(sqlite3_bind_text64(_statement, index, value.empty() ? "" : value.data(), value.size(),
                              SQLITE_TRANSIENT, SQLITE_UTF8));
}

void Rows::bind(int index, std::wstring_view value) {
    bind(index, std::string_view(text::toUtf8(value)));
}

void Rows::bind(int index, const Blob& value) {
    if (value.empty()) return check(sqlite3_bind_zeroblob(_statement, index, 0));
    check(sqlite3_bind_blob64(_statement, index, value.data(), value.size(), SQLITE_TRANSIENT));
}

std::string Rows::text(int column) const {
    const auto data = reinterpret_cast<const char*>(sqlite3_column_text(_statement, column));
    return data ? std::string(data, sqlite3_column_bytes(_statement, column)) : std::string();
}

std::wstring Rows::wideText(int column) const {
    return text::toWide(text(column));
}

Blob Rows::blob(int column) const {
    const auto data = static_cast<const std::uint8_t*>(sqlite3_column_blob(_statement, column));
    return data ? Blob(data, data + sqlite3_column_bytes(_statement, column)) : Blob();
}

void Rows::check(int result) const {
    platform::database::check(sqlite3_db_handle(_statement), result);
}

Transaction::Transaction()
    : _connection(connect()), _nested(sqlite3_get_autocommit(connection().database) == 0) {
    runScript(_nested ? "SAVEPOINT nested" : "BEGIN IMMEDIATE");
    ++connection().users;
}

Transaction::~Transaction() {
    if (!_open) return;
    --connection().users;
    // After a serious error, such as a full disk, SQLite may already have undone everything.
    const auto database = connection().database;
    if (sqlite3_get_autocommit(database)) return;
    sqlite3_exec(database, _nested ? "ROLLBACK TO nested; RELEASE nested" : "ROLLBACK", nullptr, nullptr,
                 nullptr);
}

void Transaction::commit() {
    runScript(_nested ? "RELEASE nested" : "COMMIT");
    _open = false;
    --connection().users;
}

} // namespace platform::database
