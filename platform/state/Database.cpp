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

// Nobody holds the write lock for longer than a moment; who waits this long has met a stopped process.
constexpr auto longestWait = 30s;

struct Connection {
    std::recursive_mutex mutex;
    sqlite3* database = nullptr;
    std::filesystem::path folder;
    // Prepared statements that nobody uses at the moment, by their text.
    std::unordered_map<std::string, sqlite3_stmt*> statements;
    // Rows and transactions that exist; all belong to the thread that holds the mutex.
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

// Short waits of random length: the system's own growing ones let busy writers starve the others.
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

// SQLite must not be carried across a fork: the child would believe in locks that only its parent has. So the
// connection is closed before and both sides open their own when they need one.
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
                // The mutex belongs to a thread that does not exist here.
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
    // The journal's mode can't be set while others look at the database: they would fail it, not wait.
    const LockFile lock("setup");
    lock.lock();
    const auto file = folder / "machine.db";
    // Its owner's alone, also in a folder that others can read. SQLite makes its further files alike.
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
        // Commits survive the death of any process; only a power cut could take the last ones.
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

    // A test may move on to another machine.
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
    // The same query may have run inside itself; one statement is enough to keep.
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
    // A null pointer would bind NULL.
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
    // A grave error, such as a full disk, may have undone everything already.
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
