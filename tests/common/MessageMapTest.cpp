#include "common/messages/MessageMap.h"

#include <lzf.h>

#include <catch2/catch.hpp>
#include <random>

#include "text/Text.h"
#include "windows.h"

using common::MessageMap;
using common::unpackMessageTable;

namespace {

constexpr int messages = 102;

std::string packedMessages() {
    const auto resource = FindResourceW(nullptr, MAKEINTRESOURCEW(messages), RT_RCDATA);
    REQUIRE(resource);
    return {static_cast<const char*>(LockResource(LoadResource(nullptr, resource))),
            SizeofResource(nullptr, resource)};
}

std::string number(std::uint32_t value) {
    std::string bytes;
    for (int shift = 0; shift < 32; shift += 8) bytes += static_cast<char>(value >> shift);
    return bytes;
}

std::string pack(const std::string& table) {
    // Zeros at the end make even the smallest table shrink.
    const auto padded = table + std::string(64, '\0');
    std::string data(padded.size(), '\0');
    data.resize(lzf_compress(padded.data(), static_cast<unsigned>(padded.size()), data.data(),
                             static_cast<unsigned>(data.size())));
    REQUIRE_FALSE(data.empty());
    return number(static_cast<std::uint32_t>(padded.size())) + data;
}

} // namespace

TEST_CASE("Every program carries the messages of all languages") {
    const auto table = unpackMessageTable(packedMessages());
    REQUIRE(table);
    REQUIRE(table->english.size() > 109);
    CHECK(table->english[58] == L"%1 sent you a file:");
    REQUIRE(table->languages.size() == 29);
    CHECK(table->languages.front().tag == L"zh-tw");
    CHECK(table->languages.back().tag == L"nl");
    for (const auto& language : table->languages) {
        INFO(text::toUtf8(language.tag));
        CHECK(language.texts.size() == table->english.size());
        CHECK_FALSE(language.texts[4].empty());
        CHECK_FALSE(language.texts[109].empty());
    }
}

TEST_CASE("A language is found by its tag, or by the part before the region") {
    struct Case {
        const wchar_t* tag;
        bool found;
        const wchar_t* cancel;
    };
    const auto [tag, found, cancel] = GENERATE(values<Case>({{L"de", true, L"Abbrechen"},
                                                             {L"de-AT", true, L"Abbrechen"},
                                                             {L"FR", true, L"Annuler"},
                                                             {L"PT-BR", true, L"Cancelar"},
                                                             {L"ja-JP", true, L"キャンセル"},
                                                             {L"en-US", false, L"Cancel"},
                                                             {L"xx", false, L"Cancel"},
                                                             {L"", false, L"Cancel"}}));
    MessageMap map;
    map.load(messages);
    map.setLanguage(L"hu");
    CHECK(map.setLanguage(tag) == found);
    CHECK(map.getText(4) == cancel);
    CHECK(map.getText(100'000).empty());
    // What a language leaves out is English.
    REQUIRE(map.setLanguage(L"ja"));
    CHECK(map.getText(18) == L"CompanyID: ${0}");
}

TEST_CASE("Placeholders are filled in their order, each once") {
    MessageMap map;
    CHECK(map.format(76, L"a").empty());
    map.load(messages);
    CHECK(map.format(76, L"Ann", L"Lee") == L"File transfer was cancelled by Ann Lee");
    CHECK(map.format(76, L"Ann") == L"File transfer was cancelled by Ann ${1}");
    CHECK(map.format(76, L"${1}", L"Lee") == L"File transfer was cancelled by Lee ${1}");
    CHECK(map.format(76) == map.getText(76));
    CHECK(map.format(500, L"a").empty());
}

TEST_CASE("A resource that is not there leaves the texts as they were") {
    MessageMap map;
    map.load(messages);
    CHECK_FALSE(map.load(7));
    CHECK(map.getText(4) == L"Cancel");
}

TEST_CASE("A table that says more than it has is refused") {
    const auto good = number(1) + std::string("de\0", 3) + number(0) + number(1) + std::string("Yes\0", 4) +
                      number(0) + number(1) + std::string("Ja\0", 3);
    REQUIRE(unpackMessageTable(pack(good)));
    CHECK(unpackMessageTable(pack(good))->languages[0].texts[0] == L"Ja");

    CHECK_FALSE(unpackMessageTable(""));
    CHECK_FALSE(unpackMessageTable("abc"));
    CHECK_FALSE(unpackMessageTable(number(0xFFFFFFFF) + pack(good).substr(4)));
    CHECK_FALSE(unpackMessageTable(number(4000) + pack(good).substr(4)));
    CHECK_FALSE(unpackMessageTable(pack(number(0xFFFFFFFF) + good.substr(4))));
    CHECK_FALSE(unpackMessageTable(pack(good.substr(0, 11) + number(0xFFFFFFFF) + good.substr(15))));
    CHECK_FALSE(unpackMessageTable(pack(number(1) + "\xC3(" + good.substr(6))));
}

TEST_CASE("No damage to the table does harm") {
    const auto packed = packedMessages();
    std::mt19937 random(1);
    for (int i = 0; i < 2000; ++i) {
        auto damaged = packed.substr(0, 4 + random() % (packed.size() - 4));
        if (i % 2) damaged = packed;
        for (int change = 0; change < 3; ++change)
            damaged[random() % damaged.size()] = static_cast<char>(random());
        CHECK_NOTHROW(unpackMessageTable(damaged));
    }
}
