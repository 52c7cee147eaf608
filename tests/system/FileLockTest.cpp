#include "system/FileLock.h"

#include <catch2/catch.hpp>
#include <csignal>
#include <filesystem>

#include "support/ForkedProcess.h"
#include "support/TestMachine.h"
#include "text/Text.h"

using common::FileLock;
namespace fs = std::filesystem;

namespace {

// Takes the lock when the process is told to, and says whether it got it.
int holdUntilKilled(const std::wstring& path, const ForkedProcess::Tell& tell) {
    tell(FileLock::acquire(path) ? "held" : "refused");
    while (true) Sleep(1000);
}

} // namespace

TEST_CASE("Only one process holds a file lock, until it ends in whatever way") {
    const TestMachine machine;
    const auto file = machine.folder() / "instance";
    const auto path = text::toWide(file.string());
    {
        ForkedProcess holder([&](const auto& tell) { return holdUntilKilled(path, tell); });
        REQUIRE(holder.hear() == "held");
        CHECK_FALSE(FileLock::acquire(path));
        CHECK(fs::exists(file));
        holder.signal(SIGKILL);
        CHECK(holder.wait() == -SIGKILL);
    }
    CHECK(FileLock::acquire(path));
    CHECK(FileLock::acquire(path));
    CHECK(fs::exists(file));

    CHECK_FALSE(FileLock::acquire(text::toWide((machine.folder() / "missing" / "instance").string())));
    CHECK_FALSE(fs::exists(file));
}

TEST_CASE("Processes that race for a file lock never hold it together") {
    const TestMachine machine;
    const auto path = text::toWide((machine.folder() / "instance").string());
    // Whoever holds the lock is alone in making and removing this folder.
    const auto alone = machine.folder() / "alone";
    const auto race = [&](const ForkedProcess::Tell&) {
        const auto elsewhere = path + std::to_wstring(GetCurrentProcessId());
        int count = 0;
        while (count < 300) {
            if (!FileLock::acquire(path)) continue;
            ++count;
            if (!fs::create_directory(alone) || !fs::remove(alone)) return 1;
            // Lets go of the first.
            FileLock::acquire(elsewhere);
        }
        return 0;
    };
    ForkedProcess first(race), second(race), third(race);
    CHECK(first.wait() == 0);
    CHECK(second.wait() == 0);
    CHECK(third.wait() == 0);
}
