#include "common/Files.h"

#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <catch2/catch.hpp>
#include <csignal>
#include <fstream>
#include <iterator>

#include "support/Contents.h"
#include "support/TestMachine.h"
#include "windows.h"

namespace fs = std::filesystem;

namespace {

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

    REQUIRE(common::replaceFile(path, std::string("one\0two", 7)));
    CHECK(contentsOf(path) == std::string("one\0two", 7));
    CHECK(modeOf(path) == 0600);

    fs::permissions(path, fs::perms(0664));
    // As a process leaves it that is killed meanwhile.
    std::ofstream(path.string() + ".new") << "half of three, or mo";
    REQUIRE(common::replaceFile(path, "three"));
    CHECK(contentsOf(path) == "three");
    CHECK(modeOf(path) == 0660);
    CHECK(filesIn(machine.folder()) == 1);
}

TEST_CASE("A disk that fills up leaves the old file and nothing beside it") {
    const TestMachine machine;
    const auto path = machine.folder() / "params.json";
    REQUIRE(common::replaceFile(path, "old"));

    // The limit holds for a whole process and cannot be raised again, so another one runs into it.
    const pid_t child = fork();
    if (child == 0) {
        signal(SIGXFSZ, SIG_IGN);
        const rlimit limit{4096, 4096};
        setrlimit(RLIMIT_FSIZE, &limit);
        const bool replaced = common::replaceFile(path, std::string(10000, 'x'));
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
    CHECK_FALSE(common::replaceFile(machine.folder() / "missing" / "params.json", "x"));
    CHECK(GetLastError() == ERROR_FILE_NOT_FOUND);
}

TEST_CASE("What is too long to be the client's own takes no memory from a service") {
    const TestMachine machine;
    const auto file = machine.folder() / "file";
    const auto text = std::string(100'000, 'a') + '\0' + "\r\n";
    std::ofstream(file, std::ios::binary) << text;
    CHECK(common::readFile(file) == text);
    std::filesystem::resize_file(file, 1ull << 40);
    CHECK(common::readFile(file).empty());
    CHECK(common::readFile(machine.folder()).empty());
    CHECK(common::readFile(machine.folder() / "missing").empty());
}
