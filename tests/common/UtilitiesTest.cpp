#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <catch2/catch.hpp>
#include <cstdlib>
#include <ctime>
#include <fstream>
#include <regex>
#include <set>

#include "common/Clock.h"
#include "common/CommandLine.h"
#include "common/Folders.h"
#include "common/WebsiteUrl.h"
#include "platform/system/FileOwner.h"
#include "support/Contents.h"
#include "support/TestMachine.h"
#include "text/ByteSize.h"
#include "text/Random.h"
#include "text/Url.h"

using namespace common::util;
namespace fs = std::filesystem;

TEST_CASE("random identifiers have their form and do not repeat") {
    CHECK(generateRandomString(0).empty());
    CHECK(std::regex_match(generateRandomString(5000), std::regex("[0-9a-zA-Z]{5000}")));
    const std::regex uuid("[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}");
    std::set<std::string> seen;
    for (int i = 0; i < 100; ++i) {
        const auto text = generateUuid();
        CHECK(std::regex_match(text, uuid));
        CHECK(seen.insert(text).second);
    }
    // In the same second, too: a predictable handshake key is none.
    unsigned char first[16];
    unsigned char second[16];
    conversion::GenerateRandomBytes(first, sizeof(first));
    conversion::GenerateRandomBytes(second, sizeof(second));
    CHECK_FALSE(std::equal(std::begin(first), std::end(first), second));
}

TEST_CASE("random integers reach both ends of their range") {
    std::set<int> seen;
    for (int i = 0; i < 300; ++i) seen.insert(randomInt(-1, 1));
    CHECK(seen == std::set<int>{-1, 0, 1});
}

TEST_CASE("byte sizes for people") {
    const auto [bytes, text] = GENERATE(table<std::uint64_t, std::string>({
        {0, "0 B"},
        {1000, "1000 B"},
        {1024, "1024 B"},
        {1025, "1.001 KB"},
        {1100, "1.074 KB"},
        {1536, "1.5 KB"},
        {2048, "2 KB"},
        {1048576, "1024 KB"},
        {1048577, "1024.001 KB"},
        {1049600, "1.001 MB"},
        {UINT64_MAX, "16384 PB"},
    }));
    CHECK(formatByteSize(bytes) == text);
}

TEST_CASE("URLs") {
    CHECK(urlEncode("aZ9-._~/ \xE9") == "aZ9-._~%2F%20%E9");
    const auto [url, general] = GENERATE(table<std::string, std::string>({
        {"support.example.com", "https://support.example.com"},
        {"https://devices-iot.example.com/a b/", "https://devices.example.com/a b/"},
        {"", ""},
        {"http://example.com", ""},
        {"HTTPS://EXAMPLE.COM", ""},
        {"https://example", ""},
        {"https://.com", ""},
        {"https://a.b", ""},
        {"https://example.com/?q=1", ""},
        {std::string(200'000, 'a') + "!", ""},
    }));
    CHECK(generalizeWebsiteUrl(url) == general);
}

TEST_CASE("the offset from UTC counts whole hours, toward zero") {
    const auto [zone, seconds] = GENERATE(table<const char*, int>({
        {"UTC0", 0},
        {"IST-5:30", 18000},
        {"NST3:30", -10800},
    }));
    setenv("TZ", zone, 1);
    tzset();
    CHECK(getUtcOffsetSeconds() == seconds);
}

TEST_CASE("a process knows its folders and its arguments") {
    const TestMachine machine;
    CHECK(getModulePath().filename() == "UtilitiesTest");
    CHECK(getModulePath().parent_path() == getModuleDirectory());
    CHECK(getAppDataFolder() == getModuleDirectory() / "appdata");
    CHECK(fs::is_directory(getAppDataFolder()));
    CHECK(getCurrentDirectory() == fs::current_path());
    CHECK(fs::is_directory(getSystemDirectory()));
    CHECK(getSystemDirectory().parent_path() == machine.folder());
    CHECK(fs::path(getCommandLineArguments().at(0)).filename() == "UtilitiesTest");
}

TEST_CASE("a private folder is closed to others") {
    const TestMachine machine;
    const auto folder = machine.folder() / "a" / "b";
    REQUIRE_FALSE(createPrivateDirectory(folder));
    CHECK(fs::status(folder).permissions() == fs::perms::owner_all);
    std::ofstream(folder / "ours") << "kept";
    fs::permissions(folder, fs::perms::others_read | fs::perms::others_exec, fs::perm_options::add);
    REQUIRE_FALSE(createPrivateDirectory(folder));
    CHECK(fs::status(folder).permissions() == fs::perms::owner_all);
    CHECK(fs::exists(folder / "ours"));

    std::ofstream(machine.folder() / "file");
    CHECK(createPrivateDirectory(machine.folder() / "file" / "below"));
}

static constexpr uid_t stranger = 65534;

TEST_CASE("a folder is shared where others may put files") {
    // Only root can be somebody else.
    if (geteuid() != 0) return;
    const TestMachine machine;
    const auto folder = machine.folder() / "folder";
    fs::create_directory(folder);
    const auto [mode, owner, isShared] = GENERATE(table<unsigned, uid_t, bool>({
        {0700, 0, false},
        {0755, 0, false},
        {0775, 0, true},
        {01777, 0, true},
        {0755, stranger, true},
    }));
    fs::permissions(folder, fs::perms(mode));
    REQUIRE(chown(folder.c_str(), owner, owner) == 0);
    CHECK(platform::isSharedFolder(folder) == isShared);
}

TEST_CASE("a file that only its own user can have written stays the same one, whatever takes its name") {
    // Only root can be somebody else.
    if (geteuid() != 0) return;
    const TestMachine machine;
    const auto ours = machine.folder() / "ours", other = machine.folder() / "other";
    std::ofstream(ours) << "ours";
    const platform::TrustedFile file(ours);
    REQUIRE(file);

    SECTION("a stranger's") {
        std::ofstream(other) << "theirs";
        REQUIRE(chown(other.c_str(), stranger, stranger) == 0);
    }
    SECTION("one that everybody may write") {
        std::ofstream(other) << "anybody's";
        fs::permissions(other, fs::perms::others_write, fs::perm_options::add);
    }
    SECTION("a link") {
        fs::create_symlink("elsewhere", other);
    }
    SECTION("a pipe, which keeps its reader waiting") {
        REQUIRE(mkfifo(other.c_str(), 0600) == 0);
    }
    fs::rename(other, ours);
    CHECK_FALSE(platform::TrustedFile(ours));
    CHECK(contentsOf(file.path()) == "ours");
}
