#include <cmath>

#include <catch2/catch.hpp>

#include "text/json/JsonRecord.h"

using namespace persistence;

namespace {

struct Point {
    std::int32_t x = 7;
    std::int32_t y = 0;
};
struct Nothing {};
struct Everything {
    std::string text;
    std::wstring wide;
    bool flag = false;
    std::uint8_t small = 0;
    std::uint16_t medium = 0;
    std::uint32_t large = 0;
    std::int64_t huge = 0;
    std::vector<std::uint8_t> bytes;
    std::map<std::string, std::string> map;
    std::vector<Point> points;
    std::optional<interprocess::ipcmessages::Sensitive<std::wstring>> secret;
};
using Choice = std::variant<Point, Nothing, Everything>;

JSON_RECORD(Point, x, y)
JSON_RECORD(Everything, text, wide, flag, small, medium, large, huge, bytes, map, points, secret)

// Reads a text and writes it again. Returns an empty text when it can't be read.
std::string readAndWrite(const std::string& record) {
    Choice choice;
    return deserializeUnder("it", R"({"it":)" + record + "}", choice) ? serializeUnder("it", choice) : "";
}

} // namespace

TEST_CASE("every member type has one JSON form") {
    const std::string text =
        R"({"text":"a\"\\\n/\u0000\u001F\u0000é","wide":"😀","flag":true,"small":255,"medium":65535,)"
        R"("large":4294967295,"huge":-9223372036854775808,"bytes":[0,255],"map":{"a":"1","b":""},)"
        R"("points":[{"x":-2147483648,"y":2147483647}],"secret":{"sensitive":""},"$":"Everything"})";
    CHECK(readAndWrite(text) == R"({"it":)" + text + "}");
}

TEST_CASE("what is absent has its default, what does not fit fails the record") {
    const auto [read, expected] = GENERATE(table<std::string, std::string>({
        {R"({"$":"Point"})", R"({"it":{"x":7,"y":0,"$":"Point"}})"},
        {R"({"$":"Point","x":1,"x":2,"other":[]})", R"({"it":{"x":1,"y":0,"$":"Point"}})"},
        {R"({"$":"Point","$v":{"x":1},"x":2})", R"({"it":{"x":1,"y":0,"$":"Point"}})"},
        {R"({"$":"Point\u0000tail","x":1})", R"({"it":{"x":1,"y":0,"$":"Point"}})"},
        {R"({"$":"Nothing","$v":3})", R"({"it":{"$":"Nothing"}})"},
        {R"({"$":"Point","$v":3})", ""},
        {R"({"$":"point"})", ""},
        {R"({"$":3})", ""},
        {R"({"x":1})", ""},
        {R"([])", ""},
        {R"({"$":"Point","x":1.0})", ""},
        {R"({"$":"Point","x":1e2})", ""},
        {R"({"$":"Point","x":2147483648})", ""},
        {R"({"$":"Point","x":"1"})", ""},
        {R"({"$":"Everything","flag":1})", ""},
        {R"({"$":"Everything","small":256})", ""},
        {R"({"$":"Everything","medium":70000})", ""},
        {R"({"$":"Everything","large":-1})", ""},
        {R"({"$":"Everything","huge":9223372036854775808})", ""},
        {R"({"$":"Everything","bytes":[1,256]})", ""},
        {R"({"$":"Everything","map":{"a":1}})", ""},
        {R"({"$":"Everything","points":[{"x":1},2]})", ""},
        {R"({"$":"Everything","secret":"plain"})", ""},
    }));
    CAPTURE(read);
    CHECK(readAndWrite(read) == expected);
}

TEST_CASE("a failed read leaves the destination as it was, a missing root as well") {
    Choice choice = Point{1, 2};
    CHECK_FALSE(deserializeUnder("it", R"({"it":{"$":"Point","x":5,"y":""}})", choice));
    CHECK_FALSE(deserializeUnder("it", R"({"it":)", choice));
    CHECK(deserializeUnder("it", R"({"that":{"$":"Nothing"}})", choice));
    CHECK(deserializeUnder("it", "3", choice));
    CHECK(serializeUnder("it", choice) == R"({"it":{"x":1,"y":2,"$":"Point"}})");
}

TEST_CASE("an empty optional differs from an empty text") {
    const auto secretOf = [](const std::string& member) {
        Choice choice;
        REQUIRE(deserializeUnder("it", R"({"it":{"$":"Everything")" + member + "}}", choice));
        return std::get<Everything>(choice).secret;
    };
    CHECK_FALSE(secretOf("").has_value());
    CHECK_FALSE(secretOf(R"(,"secret":null)").has_value());
    CHECK(secretOf(R"(,"secret":{})").value().value.empty());
}

TEST_CASE("text that is no JSON is refused, however deep it nests") {
    const auto text = GENERATE(std::string(), std::string("{} x"), std::string("[1,]"), std::string("NaN"),
                               std::string("{/**/}"), std::string(1'000'000, '['),
                               std::string(100'000, '[') + std::string(100'000, ']'));
    rapidjson::Document document;
    CHECK(readJson(text, document));
}

TEST_CASE("a document that is read and written again has the same numbers") {
    rapidjson::Document document;
    const std::string json = R"({"great":1.333333333333333e60,"small":-2.2250738585072014e-308,"half":0.5,)"
                             R"("least":-9223372036854775808,"most":18446744073709551615})";
    REQUIRE_FALSE(readJson(json, document));
    CHECK(toJsonText(document) == json);

    REQUIRE_FALSE(readJson("[0e60,-0.0e-60,1e-400,1e2]", document));
    CHECK(toJsonText(document) == "[0.0,-0.0,0.0,100.0]");
    CHECK(readJson("[1e400]", document));
}

TEST_CASE("a number that JSON cannot express ends the object") {
    rapidjson::Document document;
    JsonObjectWriter writer(document, document.GetAllocator());
    writer.write("load", 0.5).write("rate", std::nan("")).write("after", 1);
    CHECK_FALSE(writer.ok());
    CHECK(toJsonText(document) == R"({"load":0.5})");
}

TEST_CASE("a map keeps the entries before the one that is not text") {
    rapidjson::Document document;
    REQUIRE_FALSE(readJson(R"({"a":"1","a":"2","b":3,"c":"4"})", document));
    std::map<std::string, std::string> map;
    CHECK_FALSE(fromJsonValue(document, map));
    CHECK(map == std::map<std::string, std::string>{{"a", "2"}});
}
