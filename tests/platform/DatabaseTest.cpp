#include "platform/state/Database.h"

#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <catch2/catch.hpp>
#include <thread>

#include "platform/state/LockFile.h"
#include "support/TestMachine.h"

using namespace platform;

namespace {

// Runs `work` in a child process. Its result is the exit code.
template <typename Work>
pid_t fork(Work work) {
    const pid_t child = ::fork();
    if (child == 0) _exit(database::errorCodeOf(work) & 0xFF);
    return child;
}

int exitCode(pid_t child) {
    int status = 0;
    waitpid(child, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

std::int64_t count() {
    auto rows = database::query("SELECT coalesce(sum(value), 0) FROM setting WHERE name LIKE 'test%'");
    rows.next();
    return rows.get<std::int64_t>(0);
}

} // namespace

TEST_CASE("values come back as they were bound") {
    const TestMachine machine;
    const std::wstring text(L"a\0\U0001F600\u00e9", 4);
    auto rows = database::query("SELECT ?, ?, ?, ?, ?, ?", 0xFFFFFFFFu, text, database::Blob{0, 255},
                                std::optional<DWORD>(), "", database::Blob());
    REQUIRE(rows.next());
    CHECK(rows.values<DWORD, std::wstring, database::Blob>() ==
          std::tuple(0xFFFFFFFFu, text, database::Blob{0, 255}));
    CHECK_FALSE(rows.get<std::optional<DWORD>>(3));
    CHECK(rows.get<std::optional<std::string>>(4) == "");
    CHECK(rows.get<std::optional<database::Blob>>(5) == database::Blob());
    CHECK_FALSE(rows.next());
}

TEST_CASE("what a transaction does not commit is undone, and only that") {
    const TestMachine machine;
    {
        database::Transaction outer;
        database::run("INSERT INTO setting VALUES ('test1', 1)");
        {
            database::Transaction inner;
            database::run("INSERT INTO setting VALUES ('test2', 2)");
        }
        {
            database::Transaction inner;
            database::run("INSERT INTO setting VALUES ('test4', 4)");
            inner.commit();
        }
        outer.commit();
    }
    CHECK(count() == 5);
    {
        database::Transaction transaction;
        CHECK(database::run("DELETE FROM setting WHERE name LIKE 'test%'") == 2);
        CHECK_THROWS_AS(database::run("INSERT INTO nowhere VALUES (1)"), database::Error);
    }
    CHECK(count() == 5);
}

TEST_CASE("processes that come at once make one machine") {
    for (int round = 0; round < 10; ++round) {
        const TestMachine machine;
        std::vector<pid_t> children;
        for (int i = 0; i < 16; ++i) {
            children.push_back(fork([i] {
                database::run("INSERT INTO setting VALUES (?, 1)", "test" + std::to_string(i));
                return ERROR_SUCCESS;
            }));
        }
        for (const auto child : children) REQUIRE(exitCode(child) == 0);
        REQUIRE(count() == 16);
    }
}

TEST_CASE("a machine is for its owner's eyes, and lies where every process finds it") {
    const TestMachine machine;
    CHECK(count() == 0);
    for (const auto file : {"machine.db", "machine.db-wal", "machine.db-shm"}) {
        using std::filesystem::perms;
        const auto rights = std::filesystem::status(machine.folder() / file).permissions();
        CHECK((rights & perms::mask) == (perms::owner_read | perms::owner_write));
    }
    setenv("MACHINE_DIR", "relative", 1);
    CHECK(database::errorCodeOf([] { return static_cast<DWORD>(count()); }) == ERROR_PATH_NOT_FOUND);
    CHECK_FALSE(std::filesystem::exists("relative"));
}

TEST_CASE("a connection is not carried across a fork") {
    const TestMachine machine;
    database::run("INSERT INTO setting VALUES ('test', 0)");
    // Another thread uses the database whenever the process forks.
    std::atomic<bool> stop = false;
    std::thread writer([&] {
        while (!stop) database::run("UPDATE setting SET value = value + 0 WHERE name = 'test'");
    });
    constexpr int perChild = 50;
    std::vector<pid_t> children;
    for (int i = 0; i < 8; ++i) {
        children.push_back(fork([] {
            for (int n = 0; n < perChild; ++n) {
                database::Transaction transaction;
                const auto value = count();
                database::run("UPDATE setting SET value = ? WHERE name = 'test'", value + 1);
                transaction.commit();
            }
            return ERROR_SUCCESS;
        }));
    }
    for (const auto child : children) CHECK(exitCode(child) == 0);
    stop = true;
    writer.join();
    CHECK(count() == 8 * perChild);

    database::Transaction transaction;
    CHECK(exitCode(fork([] { return count() >= 0 ? ERROR_SUCCESS : ERROR_SUCCESS; })) == ERROR_GEN_FAILURE);
}

TEST_CASE("a lock file is freed by its holder's death") {
    const TestMachine machine;
    int ready[2];
    REQUIRE(pipe(ready) == 0);
    const pid_t holder = fork([&] {
        const LockFile lock("Global\\x/..");
        if (lock.tryLock() && write(ready[1], "", 1) == 1) pause();
        return ERROR_GEN_FAILURE;
    });
    char byte;
    REQUIRE(read(ready[0], &byte, 1) == 1);
    const LockFile lock("Global\\x/..");
    CHECK_FALSE(lock.tryLock());
    kill(holder, SIGKILL);
    CHECK(lock.lock());
    waitpid(holder, nullptr, 0);
}
