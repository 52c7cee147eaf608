#include <fcntl.h>
#include <linux/capability.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <fstream>
#include <thread>

#include <catch2/catch.hpp>

#include "support/Built.h"
#include "support/Contents.h"
#include "support/TestMachine.h"
#include "system/AppletFolder.h"
#include "text/Text.h"
#include "windows.h"

using namespace common;

namespace {

namespace fs = std::filesystem;

// What a removal has had to leave, under its other name.
fs::path leftOf(const fs::path& folder) {
    for (const auto& entry : fs::directory_iterator(folder.parent_path()))
        if (entry.path().filename().string().rfind(folder.filename().string() + ".old-", 0) == 0) return entry;
    return {};
}

// Root, too, is then bound by the rights of files.
void obeyFileRights() {
    __user_cap_header_struct header{_LINUX_CAPABILITY_VERSION_3, 0};
    __user_cap_data_struct data[_LINUX_CAPABILITY_U32S_3]{};
    REQUIRE(syscall(SYS_capget, &header, data) == 0);
    data[0].effective &= ~(1U << CAP_DAC_OVERRIDE);
    REQUIRE(syscall(SYS_capset, &header, data) == 0);
}

} // namespace

TEST_CASE("A new client gets a folder of its own, which is no other's and stays") {
    const TestMachine machine;
    const auto first = util::createAppletTempFolder();
    CHECK(first.parent_path() == util::appletBaseFolder());
    CHECK(first.parent_path().filename() == "Veyradesk Remote Support Applet");
    CHECK(fs::status(first).permissions() == fs::perms::owner_all);
    // Neither when that has gone: the next restart may still be about to remove it.
    const bool isGone = GENERATE(false, true);
    if (isGone) fs::remove_all(first.parent_path());
    CHECK(util::createAppletTempFolder() != first);
}

TEST_CASE("Without a place for the folder there is none") {
    const TestMachine machine;
    SECTION("no folder for all of them") { std::ofstream(machine.folder() / "users") << "in the way"; }
    SECTION("no folder in it") {
        const auto base = util::createAppletTempFolder().parent_path();
        fs::remove_all(base);
        std::ofstream(base) << "in the way";
    }
    CHECK(util::createAppletTempFolder().empty());
}

TEST_CASE("Deleting a folder goes down into folders, not through links") {
    const TestMachine machine;
    const auto folder = machine.folder() / "client", documents = machine.folder() / "documents";
    fs::create_directories(folder / "appdata" / "logs");
    fs::create_directory(documents);
    std::ofstream(folder / "appdata" / "logs" / "log") << "log";
    std::ofstream(documents / "letter") << "letter";
    fs::create_directory_symlink(documents, folder / "link");
    CHECK(util::removeFolder(folder));
    CHECK_FALSE(fs::exists(folder));
    CHECK(fs::exists(documents / "letter"));
}

TEST_CASE("What can't be deleted now is deleted by the next restart") {
    const TestMachine machine;
    const auto folder = machine.folder() / "QDM0042.tmp";
    fs::create_directory(folder);
    std::ofstream(folder / "locked.dll") << "in use";
    obeyFileRights();
    fs::permissions(folder, fs::perms::owner_read | fs::perms::owner_exec);

    const auto start = std::chrono::steady_clock::now();
    CHECK(util::removeFolder(folder));
    CHECK(std::chrono::steady_clock::now() - start >= std::chrono::seconds(1));
    const auto left = leftOf(folder);
    CHECK(fs::exists(left / "locked.dll"));

    fs::permissions(left, fs::perms::owner_all);
    REQUIRE(std::system((built("tools/machine") + " restart").c_str()) == 0);
    CHECK(leftOf(folder).empty());
}

TEST_CASE("A folder that others write to is removed without what they lead it to") {
    const TestMachine machine;
    const auto folder = machine.folder() / "theirs", elsewhere = machine.folder() / "elsewhere";
    fs::create_directories(elsewhere / "deep");
    std::ofstream(elsewhere / "deep" / "file") << "kept";
    for (int i = 0; i < 50; ++i) {
        const auto place = folder / "a" / "b";
        fs::create_directories(place / "deep");
        std::ofstream(place / "deep" / "file") << "theirs";
        const auto link = machine.folder() / "link";
        fs::create_directory_symlink(elsewhere, link);
        // The two change places, as fast as it goes.
        std::atomic<bool> isOver = false;
        std::thread other([&] {
            while (!isOver) renameat2(AT_FDCWD, link.c_str(), AT_FDCWD, place.c_str(), RENAME_EXCHANGE);
        });
        CHECK(util::removeFolder(folder));
        isOver = true;
        other.join();
        CHECK_FALSE(fs::exists(folder));
        fs::remove_all(link);
    }
    CHECK(contentsOf(elsewhere / "deep" / "file") == "kept");

    // Nor do they keep it there by filling it.
    fs::create_directory(folder);
    std::atomic<bool> isOver = false;
    std::thread filler([&, theirs = open(folder.c_str(), O_RDONLY | O_DIRECTORY)] {
        for (int i = 0; !isOver; ++i)
            close(openat(theirs, std::to_string(i).c_str(), O_CREAT | O_WRONLY, S_IRWXU));
        close(theirs);
    });
    bool isRemoved = false;
    std::thread remover([&] { isRemoved = util::removeFolder(folder); });
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(5);
    while (fs::exists(folder) && std::chrono::steady_clock::now() < end) std::this_thread::yield();
    CHECK_FALSE(fs::exists(folder));
    isOver = true;
    filler.join();
    remover.join();
    CHECK(isRemoved);
}
