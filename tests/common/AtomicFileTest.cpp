#include "common/AtomicFile.h"

#include <sched.h>
#include <sys/mount.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <catch2/catch.hpp>
#include <csignal>
#include <fstream>
#include <iterator>
#include <thread>

#include "common/OwnFile.h"
#include "support/Contents.h"
#include "support/TestMachine.h"
#include "text/Text.h"
#include "windows.h"

namespace fs = std::filesystem;

namespace {

std::wstring wide(const fs::path& path) {
    return text::toWide(path.string());
}

mode_t modeOf(const fs::path& path) {
    struct stat status {};
    REQUIRE(stat(path.c_str(), &status) == 0);
    return status.st_mode & 0777;
}

std::size_t filesIn(const fs::path& folder) {
    return static_cast<std::size_t>(std::distance(fs::directory_iterator(folder), fs::directory_iterator()));
}

} // namespace

TEST_CASE("A file is replaced whole, for nobody else to read") {
    const TestMachine machine;
    const auto path = machine.folder() / "Gerät.json";

    REQUIRE(common::replaceFile(wide(path), std::string("one\0two", 7)));
    CHECK(contentsOf(path) == std::string("one\0two", 7));
    CHECK(modeOf(path) == 0600);

    fs::permissions(path, fs::perms(0664));
    REQUIRE(common::replaceFile(wide(path), "three"));
    CHECK(contentsOf(path) == "three");
    CHECK(modeOf(path) == 0660);
    CHECK(filesIn(machine.folder()) == 1);
}

TEST_CASE("A disk that fills up leaves the old file and nothing beside it") {
    const TestMachine machine;
    const auto path = machine.folder() / "params.json";
    REQUIRE(common::replaceFile(wide(path), "old"));

    // The limit holds for a whole process and cannot be raised again, so another one runs into it.
    const pid_t child = fork();
    if (child == 0) {
        signal(SIGXFSZ, SIG_IGN);
        const rlimit limit{4096, 4096};
        setrlimit(RLIMIT_FSIZE, &limit);
        const bool replaced = common::replaceFile(wide(path), std::string(10000, 'x'));
        _exit(!replaced && GetLastError() == ERROR_DISK_FULL ? 0 : 1);
    }
    int status = -1;
    REQUIRE(waitpid(child, &status, 0) == child);
    CHECK(status == 0);
    CHECK(contentsOf(path) == "old");
    CHECK(filesIn(machine.folder()) == 1);
}

TEST_CASE("A file with a spare one is replaced on a full disk too") {
    const TestMachine machine;
    const auto disk = machine.folder() / "disk";
    const auto path = disk / "session.json";
    fs::create_directory(disk);
    if (unshare(CLONE_NEWNS) != 0 || mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
        mount("none", disk.c_str(), "tmpfs", 0, "size=256k") != 0) {
        WARN("Nothing can be mounted here");
        return;
    }
    REQUIRE(common::replaceFileFromSpare(wide(path), "old"));
    std::ofstream(disk / "filling") << std::string(1'000'000, 'x');
    CHECK_FALSE(common::replaceFile(wide(path), std::string(5000, 'x')));
    for (const std::size_t size : {10'000, 1, 16'384, 0}) {
        const std::string text(size, 'y');
        CHECK(common::replaceFileFromSpare(wide(path), text));
        const auto content = contentsOf(path);
        CHECK((content.substr(0, size) == text));
        CHECK(content.find_first_not_of(' ', size) == std::string::npos);
        CHECK(modeOf(path) == 0600);
    }
    const auto last = contentsOf(path);
    CHECK_FALSE(common::replaceFileFromSpare(wide(path), std::string(100'000, 'z')));
    CHECK((contentsOf(path) == last));
    CHECK(common::replaceFileFromSpare(wide(path), "again"));
    CHECK(contentsOf(path).substr(0, 6) == "again ");
    // Nothing of what was there before.
    CHECK(contentsOf(text::toUtf8(common::spareOf(wide(path)))).find_first_not_of(' ') == std::string::npos);

    // Nor does anybody else get the room of one that is removed.
    const auto other = disk / "other.json";
    fs::remove(disk / "filling");
    common::keepSpare(wide(other));
    std::atomic<bool> isOver = false;
    std::thread neighbour([&] {
        std::ofstream file(disk / "filling", std::ios::binary);
        const std::string block(4096, 'x');
        while (!isOver) {
            file.write(block.data(), static_cast<std::streamsize>(block.size())).flush();
            file.clear();
        }
    });
    int replaced = 0;
    for (int round = 0; round < 200; ++round) {
        replaced += common::replaceFileFromSpare(wide(other), std::string(10'000, 'y'));
        CHECK_FALSE(common::removeIntoSpare(wide(other)));
        CHECK_FALSE(fs::exists(other));
    }
    isOver = true;
    neighbour.join();
    CHECK(replaced == 200);
    umount(disk.c_str());
}

TEST_CASE("A spare file keeps its room, and not another's") {
    const TestMachine machine;
    const auto path = machine.folder() / "session.json", other = machine.folder() / "other";
    const std::string text(20'000, 'x');
    std::ofstream(other) << text;
    fs::create_symlink(other, text::toUtf8(common::spareOf(wide(path))));
    CHECK(common::keepSpare(wide(path)));
    CHECK(common::replaceFileFromSpare(wide(path), "mine"));
    CHECK_THAT(contentsOf(path), Catch::StartsWith("mine "));
    CHECK(contentsOf(other) == text);
}

TEST_CASE("A folder that does not exist gives a failure") {
    const TestMachine machine;
    CHECK_FALSE(common::replaceFile(wide(machine.folder() / "missing" / "params.json"), "x"));
    CHECK(GetLastError() == ERROR_FILE_NOT_FOUND);
}

TEST_CASE("What is too long to be the client's own takes no memory from a service") {
    const TestMachine machine;
    const auto file = machine.folder() / "file";
    const auto text = std::string(100'000, 'a') + '\0' + "\r\n";
    std::ofstream(file, std::ios::binary) << text;
    CHECK(common::readOwnFile(file) == text);
    CHECK(common::readOwnFile(file, text.size()) == text);
    CHECK(common::readOwnFile(file, text.size() - 1).empty());
    std::filesystem::resize_file(file, 1ull << 40);
    CHECK(common::readOwnFile(file).empty());
    CHECK(common::readOwnFile(machine.folder()).empty());
    CHECK(common::readOwnFile(machine.folder() / "missing").empty());
}

TEST_CASE("What a killed process has left half-written is removed, and nothing else") {
    const TestMachine machine;
    const auto folder = machine.folder() / "client";
    fs::create_directory(folder);
    const pid_t killed = fork();
    if (killed == 0) _exit(0);
    REQUIRE(waitpid(killed, nullptr, 0) == killed);

    const auto leftOver = "params.json." + std::to_string(killed) + ".1.new";
    const auto inUse = "params.json." + std::to_string(getpid()) + ".1.new";
    for (const auto& name : {leftOver, inUse, std::string("params.json"), std::string("params.json.new"),
                             "mandatory.json." + std::to_string(killed) + ".1.new"}) {
        std::ofstream(folder / name) << "{";
    }
    common::removeUnfinished(wide(folder / "params.json"));
    CHECK_FALSE(fs::exists(folder / leftOver));
    CHECK(fs::exists(folder / inUse));
    CHECK(filesIn(folder) == 4);
}
