#include "text/Text.h"

#include <catch2/catch.hpp>

#include "text/Number.h"
#include "text/Url.h"

using namespace std::string_literals;

TEST_CASE("valid text survives the way to wide text, UTF-16 and back") {
    const auto utf8 = GENERATE(""s, "plain"s, "Gr\u00fc\u00dfe"s, "\u4f60\u597d"s, "a\U0001F600b"s);
    const auto wide = text::toWide(utf8);
    CHECK(text::toUtf8(wide) == utf8);
    CHECK(text::fromUtf16(text::toUtf16(wide)) == wide);
}

TEST_CASE("what is malformed is dropped and the rest stays") {
    const auto [utf8, expected] = GENERATE(table<std::string, std::wstring>({
        {"a\x80z", L"az"},             // a continuation byte alone
        {"a\xC0\xAFz", L"az"},         // over-long
        {"a\xED\xA0\x80z", L"az"},     // an encoded surrogate
        {"a\xF4\x90\x80\x80z", L"az"}, // beyond U+10FFFF
        {"a\xE2\x82", L"a"},           // cut off
    }));
    CHECK(text::toWide(utf8) == expected);
}

TEST_CASE("surrogates in wide text are joined when paired and dropped when alone") {
    const std::wstring paired{L'a', wchar_t(0xD83D), wchar_t(0xDE00), L'b'};
    CHECK(text::toUtf8(paired) == "a\U0001F600b");
    const std::wstring lowAlone{L'a', wchar_t(0xDE00), L'b'};
    CHECK(text::toUtf8(lowAlone) == "ab");
    const std::wstring highAlone{L'a', wchar_t(0xD83D), L'x', L'b'};
    CHECK(text::toUtf8(highAlone) == "ab");
}

TEST_CASE("Only an address of the web is given to the browser") {
    for (const char* address : {"https://a.test", "HTTP://a.test/x?y"})
        CHECK(common::util::opensInBrowser(address));
    for (const char* other : {"file:///c:/windows", "calc.exe", "https:/a", " https://a.test", ""})
        CHECK_FALSE(common::util::opensInBrowser(other));
}

TEST_CASE("Only a whole text that the type can hold is a number") {
    CHECK(text::toNumber<int>("0042") == 42);
    CHECK(text::toNumber<int>("-2147483648") == -2147483647 - 1);
    CHECK(text::toNumber<unsigned>("4294967295") == 4294967295U);
    CHECK(text::toNumber<double>("-1.5e3") == -1500.0);
    for (const auto* const other : {"", " 1", "1 ", "+1", "1x", "0x1", "1.5", "2147483648", "-", "one"}) {
        CAPTURE(other);
        CHECK_FALSE(text::toNumber<int>(other));
    }
    CHECK_FALSE(text::toNumber<unsigned>("-1"));
    CHECK_FALSE(text::toNumber<double>("1e999"));
}
