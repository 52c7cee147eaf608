#include "platform/system/CommandLine.h"

#include <cstdlib>
#include <cstring>
#include <fstream>

#include "processenv.h"
#include "shellapi.h"
#include "text/Quoting.h"
#include "text/Text.h"
#include "winbase.h"

namespace platform {
namespace {

constexpr bool isBlank(wchar_t c) {
    return c == L' ' || c == L'\t';
}

// Backslashes are normal characters in the name of the program. It ends at the closing quote or at a blank.
std::wstring takeProgram(std::wstring_view& rest) {
    std::wstring program;
    bool quoted = false;
    std::size_t i = 0;
    for (; i < rest.size() && (quoted || !isBlank(rest[i])); ++i) {
        if (rest[i] == L'"') {
            quoted = !quoted;
        } else {
            program += rest[i];
        }
    }
    rest.remove_prefix(i);
    return program;
}

// Backslashes are only special before a quote: two become one backslash, and a single one makes the quote a
// normal character. Two quotes inside a quoted part become one quote.
std::wstring takeArgument(std::wstring_view& rest) {
    std::wstring argument;
    bool quoted = false;
    std::size_t i = 0;
    while (i < rest.size() && (quoted || !isBlank(rest[i]))) {
        std::size_t backslashes = 0;
        while (i < rest.size() && rest[i] == L'\\') {
            ++backslashes;
            ++i;
        }
        if (i == rest.size() || rest[i] != L'"') {
            argument.append(backslashes, L'\\');
            if (backslashes == 0) argument += rest[i++];
            continue;
        }
        argument.append(backslashes / 2, L'\\');
        if (backslashes % 2 != 0) {
            argument += L'"';
        } else if (quoted && i + 1 < rest.size() && rest[i + 1] == L'"') {
            argument += L'"';
            ++i;
        } else {
            quoted = !quoted;
        }
        ++i;
    }
    rest.remove_prefix(i);
    return argument;
}

std::vector<std::wstring> ownArguments() {
    std::ifstream file("/proc/self/cmdline", std::ios::binary);
    std::vector<std::wstring> arguments;
    for (std::string argument; std::getline(file, argument, '\0');)
        arguments.push_back(text::toWide(argument));
    return arguments;
}

} // namespace

std::vector<std::wstring> splitCommandLine(std::wstring_view commandLine) {
    std::vector<std::wstring> arguments{takeProgram(commandLine)};
    while (true) {
        while (!commandLine.empty() && isBlank(commandLine.front())) commandLine.remove_prefix(1);
        if (commandLine.empty()) return arguments;
        arguments.push_back(takeArgument(commandLine));
    }
}

} // namespace platform

std::wstring text::quoted(std::wstring_view argument) {
    std::wstring line = L"\"";
    std::size_t backslashes = 0;
    for (const wchar_t c : argument) {
        if (c == L'"') line.append(backslashes + 1, L'\\');
        backslashes = c == L'\\' ? backslashes + 1 : 0;
        line += c;
    }
    line.append(backslashes, L'\\');
    return line += L'"';
}

std::wstring text::commandLine(const std::vector<std::wstring>& arguments) {
    std::wstring line;
    for (const auto& argument : arguments) {
        if (!line.empty()) line += L' ';
        const bool isPlain = !argument.empty() && argument.find_first_of(L" \t\"") == std::wstring::npos;
        line += isPlain ? argument : quoted(argument);
    }
    return line;
}

LPCWSTR GetCommandLineW() {
    static const auto line = text::commandLine(platform::ownArguments());
    return line.c_str();
}

LPWSTR* CommandLineToArgvW(LPCWSTR commandLine, int* count) {
    if (!commandLine || !count) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    // An empty text stands for the caller's own program.
    const auto arguments = platform::splitCommandLine(*commandLine ? commandLine : GetCommandLineW());

    // Everything is in one block, so that one LocalFree releases it.
    std::size_t size = (arguments.size() + 1) * sizeof(LPWSTR);
    for (const auto& argument : arguments) size += (argument.size() + 1) * sizeof(wchar_t);
    auto* const list = static_cast<LPWSTR*>(std::malloc(size));
    if (!list) {
        SetLastError(ERROR_NOT_ENOUGH_MEMORY);
        return nullptr;
    }
    auto* text = reinterpret_cast<LPWSTR>(list + arguments.size() + 1);
    for (std::size_t i = 0; i < arguments.size(); ++i) {
        list[i] = text;
        std::memcpy(text, arguments[i].c_str(), (arguments[i].size() + 1) * sizeof(wchar_t));
        text += arguments[i].size() + 1;
    }
    list[arguments.size()] = nullptr;
    *count = static_cast<int>(arguments.size());
    return list;
}

void* LocalFree(void* memory) {
    std::free(memory);
    return nullptr;
}

void* GlobalFree(void* memory) {
    return LocalFree(memory);
}

HANDLE GlobalAlloc(UINT, SIZE_T size) {
    return std::malloc(size);
}

void* GlobalLock(HANDLE memory) {
    return memory;
}

BOOL GlobalUnlock(HANDLE) {
    return FALSE;
}
