#include "common/AtomicFile.h"

#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <catch2/catch.hpp>
#include <csignal>
#include <fstream>
#include <iterator>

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
