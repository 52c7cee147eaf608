#include "platform/system/ChosenFile.h"

#include <sys/stat.h>
#include <unistd.h>

#include <catch2/catch.hpp>
#include <csignal>
#include <fstream>
#include <functional>
#include <iterator>

#include "support/Contents.h"
#include "support/ForkedProcess.h"
#include "support/TestMachine.h"

namespace fs = std::filesystem;

namespace {

constexpr uid_t stranger = 65534;

bool save(const fs::path& path, const std::string& text, bool mayReplace = true,
          const std::function<void()>& meanwhile = {}) {
    platform::NewFile place(path, mayReplace);
    const int file = place.open();
    if (meanwhile) meanwhile();
    const bool isSaved = file >= 0 &&
                         ::write(file, text.data(), text.size()) == static_cast<ssize_t>(text.size()) &&
                         place.takePlace(file);
    close(file);
    return isSaved;
}

bool canRead(const fs::path& path) {
    const int file = platform::openChosenFile(path);
    close(file);
    return file >= 0;
}

std::size_t countFiles(const fs::path& folder) {
    return static_cast<std::size_t>(std::distance(fs::directory_iterator(folder), fs::directory_iterator()));
}

} // namespace

TEST_CASE("a file is there when it is whole, and nothing stays of one that is not") {
    const TestMachine machine;
    const auto folder = machine.folder() / "files";
    fs::create_directories(folder / "inner");
    REQUIRE(save(folder / "new", "one"));
    CHECK(contentsOf(folder / "new") == "one");
    REQUIRE(chmod((folder / "new").c_str(), 0640) == 0);
    REQUIRE(save(folder / "new", "two"));
    CHECK(contentsOf(folder / "new") == "two");
    CHECK((fs::status(folder / "new").permissions() == fs::perms(0640)));

    // The user's own links are followed.
    fs::create_symlink("../files/new", folder / "link");
    fs::create_symlink(folder / "inner", folder / "there");
    fs::create_symlink("later", folder / "inner/not yet");
    CHECK(save(folder / "link", "three"));
    CHECK(contentsOf(folder / "new") == "three");
    CHECK(fs::is_symlink(folder / "link"));
    CHECK(save(folder / "there/../inner/not yet", "four"));
    CHECK(contentsOf(folder / "inner/later") == "four");
    CHECK(canRead(folder / "there/not yet"));

    CHECK_FALSE(save(folder / "inner", "x"));
    CHECK_FALSE(save(folder / "missing/file", "x"));
    CHECK_FALSE(save(folder / "new/file", "x"));
    CHECK_FALSE(canRead(folder));
    CHECK_FALSE(canRead(folder / "missing"));
    fs::create_symlink("ring", folder / "ring");
    CHECK_FALSE(canRead(folder / "ring"));
    fs::remove(folder / "ring");

    const auto before = countFiles(folder);
    ForkedProcess writer([&](const auto& tell) {
        platform::NewFile place(folder / "half");
        tell(::write(place.open(), "ha", 2) == 2 ? "written" : "failed");
        return pause();
    });
    CHECK(writer.hear() == "written");
    writer.signal(SIGKILL);
    writer.wait();
    CHECK(countFiles(folder) == before);
}

TEST_CASE("a file only replaces another one when the user has agreed") {
    const TestMachine machine;
    const auto folder = machine.folder() / "files";
    fs::create_directories(folder);
    const auto place = folder / "report.pdf";
    const auto write = [&](const std::string& text) {
        // Like an editor, replace the file by a new one.
        std::ofstream(folder / "new") << text;
        fs::rename(folder / "new", place);
    };
    write("hers");
    CHECK(save(place, "ours", false));
    CHECK(save(place, "another", false));
    // A file with the same content is not saved twice.
    CHECK(save(place, "hers", false));
    // The user has agreed to replace the old file, but not one that appears meanwhile.
    CHECK(save(place, "late", true, [&] { write("hers again"); }));
    CHECK(contentsOf(place) == "hers again");
    CHECK(contentsOf(folder / "report (2).pdf") == "ours");
    CHECK(contentsOf(folder / "report (3).pdf") == "another");
    CHECK(contentsOf(folder / "report (4).pdf") == "late");
    CHECK(save(place, "agreed", true));
    CHECK(contentsOf(place) == "agreed");
    CHECK(countFiles(folder) == 4);
    fs::create_directory(folder / "letters");
    CHECK(save(folder / "letters", "ours", false));
    CHECK(contentsOf(folder / "letters (2)") == "ours");
}

TEST_CASE("a full disk is told before a file comes, which takes no room until then") {
    const TestMachine machine;
    platform::NewFile place(machine.folder() / "film");
    CHECK(place.open(std::int64_t{1} << 60) == -1);
    CHECK(errno == ENOSPC);

    const int file = place.open(std::int64_t{1} << 20);
    struct stat taken {};
    REQUIRE(fstat(file, &taken) == 0);
    CHECK(taken.st_blocks == 0);
    close(file);
}

TEST_CASE("another user's links lead root nowhere, and his files are not given back to him") {
    if (geteuid() != 0) return;
    const TestMachine machine;
    const auto shared = machine.folder() / "shared";
    const auto home = machine.folder() / "home";
    const auto secret = machine.folder() / "secret";
    for (const auto& folder : {shared, home, secret}) fs::create_directory(folder);
    fs::permissions(shared, fs::perms::all | fs::perms::sticky_bit);
    REQUIRE(chown(home.c_str(), stranger, stranger) == 0);
    std::ofstream(secret / "file") << "untouched";
    const auto makeForeign = [](const fs::path& path) {
        REQUIRE(lchown(path.c_str(), stranger, stranger) == 0);
    };
    for (const auto& folder : {shared, home}) {
        fs::create_symlink(secret / "file", folder / "file");
        fs::create_symlink(secret, folder / "folder");
        makeForeign(folder / "file");
        makeForeign(folder / "folder");

        CHECK_FALSE(canRead(folder / "file"));
        CHECK_FALSE(canRead(folder / "folder/file"));
        CHECK_FALSE(save(folder / "folder/file", "x"));
        CHECK_FALSE(save(folder / "folder/new", "x"));
        // The new file replaces the link.
        CHECK(save(folder / "file", "saved"));
        CHECK(contentsOf(folder / "file") == "saved");
    }
    CHECK(contentsOf(secret / "file") == "untouched");
    CHECK(countFiles(secret) == 1);

    std::ofstream(shared / "his") << "his";
    REQUIRE(chmod((shared / "his").c_str(), 0666) == 0);
    makeForeign(shared / "his");
    CHECK(canRead(shared / "his"));
    CHECK(save(shared / "his", "ours"));
    struct stat now {};
    REQUIRE(stat((shared / "his").c_str(), &now) == 0);
    CHECK(now.st_uid == geteuid());
    CHECK((now.st_mode & S_IWOTH) == 0);

    // A file of another user does not count as saved, since its owner could still change it.
    std::ofstream(shared / "same") << "ours";
    makeForeign(shared / "same");
    CHECK(save(shared / "same", "ours", false));
    CHECK(contentsOf(shared / "same (2)") == "ours");
}
