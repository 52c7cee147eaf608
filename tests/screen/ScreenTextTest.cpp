// The text and list classes of the screen library.
#include <catch2/catch.hpp>
#include <clocale>
#include <string>

#include "screen/runtime/HashMap.h"
#include "screen/text/Format.h"
#include "screen/text/String.h"
#include "screen/text/TextBuffer.h"

namespace {

template <typename... Arguments>
std::string formatted(const char* format, Arguments... arguments) {
    char text[400];
    const auto length = QDMFormatA(text, sizeof text, format, arguments...);
    return {text, length};
}

CQDMStringA narrow(const char* text) {
    return CQDMStringA(text);
}

} // namespace

TEST_CASE("A text shares its buffer until it changes, and leaves room for more") {
    CHECK(CQDMString(std::wstring(15, L'x')).GetCapacity() == 16);
    CHECK(CQDMString(std::wstring(20, L'x')).GetCapacity() == 32);
    CHECK(CQDMString(L"").GetCapacity() == 0);

    auto text = narrow("one");
    const auto copy = text;
    CHECK(copy.GetText() == text.GetText());
    text.BufAppend(text.GetView());
    CHECK(text.GetView() == "oneone");
    CHECK(copy.GetView() == "one");
    // Append parts of the text to itself. The second one needs more memory.
    text.BufAppend(text.GetView().substr(1));
    text.BufAppend(text.GetView());
    CHECK(text.GetView() == "oneoneneoneoneoneneone");
    text.BufAssign(text.GetView().substr(6, 5));
    CHECK(text.GetView() == "neone");
    CHECK(text.GetCapacity() == 32);

    text.Insert(2, "-");
    text.Insert(99, "+");
    CHECK(text.GetView() == "+ne-one");
    text.Delete(1, 3);
    CHECK(text.GetView() == "+one");
    CHECK(text.Mid(1, 99).GetView() == "one");
    CHECK(text.Mid(9).IsEmpty());
    QDMReplace(text, "o", "ooo");
    CHECK(text.GetView() == "+ooone");

    for (const auto& [from, to] : {std::pair(40, 64), std::pair(70000, 131072)}) {
        auto grown = narrow("x");
        REQUIRE(grown.GetBuffer(static_cast<std::size_t>(from - 1)));
        CHECK(grown.GetCapacity() == static_cast<std::size_t>(to));
    }
    auto written = narrow("");
    std::char_traits<char>::copy(written.GetBuffer(3), "ab", 3);
    written.ReleaseBuffer();
    CHECK(written.GetView() == "ab");
}

TEST_CASE("Texts have the same format in every language, and a short buffer gets the needed size") {
    std::setlocale(LC_ALL, "");
    CHECK(formatted("%s|%5s|%-5s|%.2s|%c", "a", "b", "c", "long", 'd') == "a|    b|c    |lo|d");
    CHECK(formatted("%s", static_cast<const char*>(nullptr)).empty());
    CHECK(formatted("%+05d %x %#X %u %lld %hhd %*d", 42, 255, 255, ~0U, -1LL, 1, -4, 7) ==
          "+0042 ff 0XFF 4294967295 -1 1 7   ");
    CHECK(formatted("%.1f %g %e %%", 2.25, 0.5, 1000.0) == "2.2 0.5 1.000000e+03 %");
    CHECK(formatted(" (0x%08X)", 0x83FF0007) == " (0x83FF0007)");
    CHECK(formatted("%p", reinterpret_cast<void*>(0xAB)) == "000000AB");
    CHECK(formatted("%ls", L"\u00FC\U0001F600") == "\u00FC\U0001F600");

    CQDMString wide;
    wide.Format(L"%s %hs %d", L"wide", "n\u00E4rrow", 1);
    CHECK(wide.GetView() == L"wide n\u00E4rrow 1");
    wide.Format(L"%s%s", wide.GetText(), wide.GetText());
    CHECK(wide.GetView() == L"wide n\u00E4rrow 1wide n\u00E4rrow 1");

    char room[4];
    CHECK(QDMFormatA(room, sizeof room, "%s", "sixsix") == 7);
    CHECK(room == std::string("six"));
    CHECK(QDMToUtf8(room, sizeof room, L"sixsix") == 7);
    CHECK(QDMToUtf8(nullptr, 0, L"sixsix") == 7);
}

TEST_CASE("What is no character becomes a question mark") {
    CQDMStringA utf8;
    QDMAssign(utf8, std::wstring{L'a', wchar_t(0xD83D), wchar_t(0xDE00), wchar_t(0xD83D), L'b'});
    CHECK(utf8.GetView() == "a\U0001F600?b");
    for (const auto& [bytes, text] :
         {std::pair("\xC3\xA9", L"\u00E9"), std::pair("\xF0\x9F\x98\x80", L"\U0001F600"),
          std::pair("\xC3", L"?"), std::pair("\xE2\x82x", L"??x"), std::pair("\x80x", L"?x"),
          std::pair("\xF8\x88\x80\x80\x80x", L"?x")}) {
        CQDMString wide;
        QDMAssign(wide, bytes);
        CHECK(wide.GetView() == text);
    }
}

TEST_CASE("Lists and maps keep what they have when they grow") {
    CQDMArray<int> list;
    for (int i = 0; i < 100; ++i) list.Add(i);
    CHECK(list.GetCapacity() == 128);
    list.RemoveRange(10, 90);
    list.RemoveRange(19, 21);
    CHECK(list.GetCount() == 20);
    CHECK(list[10] == 90);

    CQDMHashMap<int, std::string> map(4);
    for (int i = 0; i < 50; ++i) map[i] = std::to_string(i);
    CHECK(map.Remove(4));
    CHECK_FALSE(map.Remove(4));
    CHECK(map.Find(4) == nullptr);
    CHECK(*map.Find(8) == "8");
    CHECK(map[4].empty());
    CHECK(map.GetCount() == 50);
}
