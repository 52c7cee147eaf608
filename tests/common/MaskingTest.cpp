#include "common/logging/Masking.h"

#include <rapidjson/document.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <catch2/catch.hpp>

namespace {

// The text as a JSON string with its quotes, as it stands in an envelope.
std::string quoted(const std::string& text) {
    rapidjson::StringBuffer out;
    rapidjson::Writer<rapidjson::StringBuffer>(out).String(text);
    return out.GetString();
}

std::string masked(std::string message) {
    common::maskMessage(message);
    return message;
}

} // namespace

TEST_CASE("a message is stored without its secrets and its backslashes") {
    const auto [message, expected] = GENERATE(table<std::string, std::string>({
        {"plain text", "plain text"},
        {R"(C:\Temp\a.txt)", "C:Tempa.txt"},
        {R"({"password":{"sensitive":"abc"},"user":"x"})", R"({"password":***},"user":"x"})"},
        {R"({"sensitive":"a"} and {"sensitive":"b"}!)", "***} and ***}!"},
        {R"(a brace in {"sensitive":"ab}cd"} stays)", "a brace in ***} stays"},
        {R"(a quote in {"sensitive":"ab\"}cd\\"} too)", "a quote in ***} too"},
        {R"(cut {"sensitive":"ab)", "cut ***"},
        {R"({"sensitive":null} {"sensitive":12})", "***} ***}"},
        {R"({"sensible":"a"})", R"({"sensible":"a"})"},
    }));
    CHECK(masked(message) == expected);
}

TEST_CASE("secrets are found in JSON that travels inside JSON") {
    // Whatever the value holds, nothing of it may show.
    const std::string secret = GENERATE("abc", R"(a"}b)", R"(a\)", R"(a\"}b\\)", R"({"sensitive":"x"})");
    std::string object = R"({"sensitive":)" + quoted(secret) + R"(,"then":1})";
    std::string shown = "***}";
    std::string named = R"({"user":"u","pinCode":)" + quoted(secret) + R"(,"then":1})";
    std::string hidden = R"({"user":"u","pinCode":"***","then":1})";
    for (int depth = 0; depth < 4; ++depth) {
        CAPTURE(depth, secret);
        CHECK(masked("got " + object + " here") == "got " + shown + " here");
        CHECK(common::maskJson(named) == hidden);
        object = R"({"inner":)" + quoted(object) + "}";
        shown = R"({"inner":")" + shown + R"("})";
        named = R"({"inner":)" + quoted(named) + "}";
        hidden = R"({"inner":)" + quoted(hidden) + "}";
    }
}

TEST_CASE("a secret that is no string is replaced as a whole") {
    const auto [json, expected] = GENERATE(table<std::string, std::string>({
        {R"({"password": 12, "a":1})", R"({"password": "***", "a":1})"},
        {R"({"password":{"sensitive":"}"},"a":["password"]})", R"({"password":"***","a":["password"]})"},
        {R"([{"pinCode":null}])", R"([{"pinCode":"***"}])"},
        {R"({"password":"cut of)", R"({"password":"***")"},
        {R"({"passwords":"x","b":"password"})", R"({"passwords":"x","b":"password"})"},
    }));
    CHECK(common::maskJson(json) == expected);
}

TEST_CASE("a hostile text takes no longer than any other") {
    const std::string backslashes(2'000'000, '\\');
    CHECK(masked(R"({"sensitive":)" + backslashes) == "***");
    CHECK(common::maskJson(R"({"password":)" + backslashes + "}") == R"({"password":"***"})");
    std::string objects;
    for (int i = 0; i < 200'000; ++i) objects += R"({"sensitive":)";
    CHECK(masked(objects) == "***");
}

TEST_CASE("An address is shown without its secrets") {
    const auto [url, shown] = GENERATE(table<std::string, std::string>({
        {"wss://host.test:8443/path", "wss://host.test:8443/path"},
        {"https://anna:geheim@host.test/a@b", "https://***@host.test/a@b"},
        {"https://host.test/get?token=geheim&x=a@b#c", "https://host.test/get?***"},
        {"host.test#geheim", "host.test#***"},
        {"", ""},
    }));
    CHECK(common::maskUrl(url) == shown);
}
