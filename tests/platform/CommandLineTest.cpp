#include <catch2/catch.hpp>

#include "shellapi.h"
#include "winbase.h"

#include "processenv.h"

namespace {

std::vector<std::wstring> split(const wchar_t* line) {
    int count = 0;
    LPWSTR* const list = CommandLineToArgvW(line, &count);
    REQUIRE(list);
    std::vector<std::wstring> arguments(list, list + count);
    LocalFree(list);
    return arguments;
}

} // namespace

TEST_CASE("A command line splits as on Windows") {
    const struct {
        const wchar_t* line;
        std::vector<std::wstring> arguments;
    } cases[] = {
        {L"a.exe", {L"a.exe"}},
        {LR"("C:\Program Files\a.exe" -x  1 )", {LR"(C:\Program Files\a.exe)", L"-x", L"1"}},
        // The program's name ends with a backslash and a quote. In a program's name, nothing is escaped.
        {LR"("C:\dir\" b)", {LR"(C:\dir\)", L"b"}},
        {LR"(a "" b)", {L"a", L"", L"b"}},
        {LR"(a "b c"d e)", {L"a", L"b cd", L"e"}},
        {LR"(a \\server\share "\\server\my share\\")",
         {L"a", LR"(\\server\share)", LR"(\\server\my share\)"}},
        {LR"(a \" \\\" "\"quoted\"")", {L"a", L"\"", LR"(\")", L"\"quoted\""}},
        {LR"(a "b""c")", {L"a", L"b\"c"}},
    };
    for (const auto& [line, arguments] : cases) CHECK(split(line) == arguments);
}

TEST_CASE("The own command line gives back every argument") {
    const auto arguments = split(GetCommandLineW());
    REQUIRE_FALSE(arguments.empty());
    CHECK(arguments.front().find(L"CommandLineTest") != std::wstring::npos);
}
