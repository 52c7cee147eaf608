#include "text/Base64.h"

#include <boost/archive/iterators/dataflow_exception.hpp>

#include <catch2/catch.hpp>

using boost::archive::iterators::dataflow_exception;

namespace {

std::string decoded(const std::string& text) {
    const auto bytes = conversion::Base64Decode(text);
    return {bytes.begin(), bytes.end()};
}

std::string utilDecoded(const std::string& text) {
    const auto bytes = common::util::base64DecodeToBytes(text);
    return {bytes.begin(), bytes.end()};
}

} // namespace

TEST_CASE("Base64 there and back") {
    const auto [bytes, text] = GENERATE(table<std::string, std::string>({
        {"", ""},
        {"f", "Zg=="},
        {"fo", "Zm8="},
        {"foo", "Zm9v"},
        {"\xFB\xFF\xFE\x3F", "+//+Pw=="},
    }));
    CHECK(conversion::Base64Encode(bytes.data(), bytes.size()) == text);
    const auto bare = text.substr(0, text.find('='));
    for (const auto& form : {text, bare}) {
        CHECK(decoded(form) == bytes);
        CHECK(utilDecoded(form) == bytes);
    }
}

TEST_CASE("Base64 from outside may be anything") {
    const auto invalid = GENERATE("Zm9\n", "Zm 9v", "Zm9-", "Zm9_", "Zm9\xC3");
    CHECK_THROWS_AS(decoded(invalid), dataflow_exception);
    CHECK_THROWS_AS(utilDecoded(invalid), dataflow_exception);

    CHECK(decoded("=").empty());
    CHECK(decoded("==").empty());
    CHECK_THROWS_AS(decoded("Zm9vZ"), dataflow_exception);
    CHECK(utilDecoded("Z").empty());
    CHECK(utilDecoded("=").empty());
    CHECK(utilDecoded("Zm=v") == std::string("f\x60\x2F", 3));
}

TEST_CASE("decoded bytes read as UTF-16") {
    const unsigned char bytes[] = {'P', 0, 0xE4, 0, 0x3D, 0xD8, 0x00, 0xDE, 'x'};
    CHECK(common::util::base64DecodeToWString(common::util::base64Encode(bytes, sizeof(bytes))) ==
          L"P\u00E4\U0001F600");
}

TEST_CASE("hexadecimal text is lower-case, two digits a byte") {
    const unsigned char bytes[] = {0x0F, 0xA0};
    CHECK(common::util::toHex(bytes, 2) == "0fa0");
}

TEST_CASE("a buffer keeps its content when it grows, and grows ahead") {
    const unsigned char content[] = {1, 2, 3};
    core::NonInitializingBuffer<unsigned char> buffer(content, content + 3);
    CHECK(buffer.capacity() == 3);
    buffer.resize(4);
    CHECK(buffer.capacity() == 7);
    CHECK(std::equal(content, content + 3, buffer.begin()));

    auto copy = buffer;
    copy[0] = 9;
    CHECK(buffer[0] == 1);
    const auto moved = std::move(buffer);
    CHECK(buffer.empty());
    CHECK(moved.size() == 4);
}
