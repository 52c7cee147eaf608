#include "common/params/JsonFileParams.h"

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <catch2/catch.hpp>
#include <csignal>
#include <fstream>
#include <iterator>

#include "support/TestMachine.h"

using common::JsonFileParams;
using AccessLevel = common::IParams::AccessLevel;

namespace {

// A parameter file in a fresh folder.
class ParamsFile {
public:
    explicit ParamsFile(const std::string& content = {}) {
        if (!content.empty()) std::ofstream(_path, std::ios::binary) << content;
    }

    JsonFileParams open(AccessLevel accessLevel = AccessLevel::ReadWrite) const {
        return JsonFileParams(_path, accessLevel);
    }
    const std::filesystem::path& path() const { return _path; }
    std::string content() const {
        std::ifstream file(_path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

private:
    const TestMachine _machine;
    const std::filesystem::path _path = _machine.folder() / "params.json";
};

} // namespace

TEST_CASE("Every kind of JSON value reads as text") {
    const ParamsFile file(
        "\xEF\xBB\xBF"
        R"({"null":null,"yes":true,"text":"ü\u0000x","minus":-5,"id":18446744073709551615,
        "real":0.1234567,"large":1e6,"beyond":123456789012345678901,"list":[1,{"a":[]}],"text":"second"})");
    const auto params = file.open(AccessLevel::ReadOnly);

    CHECK(params.hasValue("null"));
    CHECK(params.getValue("null", "default").empty());
    CHECK(params.getValue("yes") == "true");
    CHECK(params.getValue("text") == std::string("ü\0x", 4));
    CHECK(params.getValue("minus") == "-5");
    CHECK(params.getValue("id") == "18446744073709551615");
    CHECK(params.getValue("real") == "0.123457");
    CHECK(params.getValue("large") == "1e+06");
    CHECK(params.getValue("beyond") == "1.23457e+20");
    CHECK(params.getValue("list") == "[\n    1,\n    {\n        \"a\": []\n    }\n]");
    CHECK(params.getValue("Text", "letter case counts") == "letter case counts");
}

TEST_CASE("A value comes back as it was set, and is a number in the file only where that is the same") {
    struct Case {
        std::string value;
        std::string json;
    };
    const auto [value, json] = GENERATE(values<Case>({{"2", "2"},
                                                      {"-1", "-1"},
                                                      {"18446744073709551615", "18446744073709551615"},
                                                      {"0.5", "0.5"},
                                                      {"2a", "\"2a\""},
                                                      {"012345", "\"012345\""},
                                                      {"1.10", "\"1.10\""},
                                                      {"0.1234567", "\"0.1234567\""},
                                                      {"+5", "\"+5\""},
                                                      {" 5", "\" 5\""},
                                                      {"1e5", "\"1e5\""},
                                                      {"0x10", "\"0x10\""},
                                                      {"NAN", "\"NAN\""},
                                                      {"nan", "\"nan\""},
                                                      {"inf", "\"inf\""},
                                                      {"18446744073709551616", "\"18446744073709551616\""},
                                                      {"-9223372036854775809", "\"-9223372036854775809\""},
                                                      {"true", "\"true\""},
                                                      {"", "\"\""},
                                                      {"a\"b\n", "\"a\\\"b\\n\""}}));
    INFO(value);
    const ParamsFile file;
    auto params = file.open();
    REQUIRE(params.setValue("key", value));
    CHECK(params.getValue("key") == value);
    CHECK(file.content() == "{\n    \"key\": " + json + "\n}\n");
    CHECK(file.open().getValue("key") == value);
}

TEST_CASE("Names of devices and labels are text even when they are numbers") {
    const ParamsFile file;
    auto params = file.open();
    REQUIRE(params.setValues({{"DeviceName", "123"}, {"Labels", "7"}}));
    CHECK(file.content() == "{\n    \"DeviceName\": \"123\",\n    \"Labels\": \"7\"\n}\n");
}

TEST_CASE("Changes keep the order of the file and what it says besides") {
    const ParamsFile file(R"({"b":1,"a":{"deep":[true]},"twice":1,"c":3,"twice":2})");
    auto params = file.open();
    REQUIRE(params.setValue("b", "x"));
    REQUIRE(params.setValue("new", "y"));
    REQUIRE(params.removeValue("twice"));
    CHECK_FALSE(params.removeValue("missing"));

    CHECK(file.content() == R"({
    "b": "x",
    "a": {
        "deep": [
            true
        ]
    },
    "c": 3,
    "new": "y"
}
)");
    CHECK(params.keys() == std::set<std::string>{"a", "b", "c", "new"});
}

TEST_CASE("A broken or hostile file gives an empty layer that can be written") {
    const auto content =
        GENERATE(as<std::string>(), "", "[1]", "{\"a\":1,}", "{\"a\":1} x",
                 "{\"a\":", std::string(3'000'000, '['), "{\"a\":" + std::string(3'000'000, '[') + "}",
                 "{\"a\":" + std::string(20, '[') + std::string(20, ']') + "}",
                 "{\"a\":\"" + std::string(10'000'000, 'a') + "\"}");
    const ParamsFile file(content);
    auto params = file.open();
    CHECK(params.keys().empty());
    REQUIRE(params.setValue("a", "b"));
    CHECK(file.open().getValue("a") == "b");
}

TEST_CASE("A folder in the file's place gives an empty layer, and each failure to write is told") {
    const TestMachine machine;
    JsonFileParams params(machine.folder(), AccessLevel::ReadWrite);
    CHECK(params.keys().empty());
    CHECK_FALSE(params.setValue("a", "1"));
    CHECK_FALSE(params.setValue("a", "1"));
}

TEST_CASE("A value that stands already is not written again") {
    const ParamsFile file(R"({"a":1})");
    CHECK(file.open().setValue("a", "1"));
    CHECK(file.content() == R"({"a":1})");
}

TEST_CASE("A read-only file refuses every change") {
    const ParamsFile file(R"({"a":1})");
    auto params = file.open(AccessLevel::ReadOnly);
    CHECK_FALSE(params.setValue("a", "2"));
    CHECK_FALSE(params.removeValue("a"));
    CHECK(params.getValue("a") == "1");
    CHECK(file.content() == R"({"a":1})");
}

TEST_CASE("A write that fails is told, and the file stays as it was") {
    const ParamsFile file(R"({"a":1})");
    const pid_t child = fork();
    if (child == 0) {
        signal(SIGXFSZ, SIG_IGN);
        const rlimit limit{1024, 1024};
        setrlimit(RLIMIT_FSIZE, &limit);
        auto params = file.open();
        const bool failed = !params.setValue("b", std::string(5000, 'x'));
        _exit(failed && params.getValue("b").size() == 5000 ? 0 : 1);
    }
    int status = -1;
    REQUIRE(waitpid(child, &status, 0) == child);
    CHECK(status == 0);
    CHECK(file.content() == R"({"a":1})");
}
