#include "common/CommandLine.h"

#include <memory>

#include "text/Text.h"
#include "windows.h"

namespace common::util {

std::vector<std::string> splitCommandLine(const std::wstring& commandLine) {
    // For an empty text, Windows would return this process's own command line.
    if (commandLine.empty()) return {};
    int count = 0;
    const std::unique_ptr<LPWSTR, decltype(&LocalFree)> arguments(
        CommandLineToArgvW(commandLine.c_str(), &count), &LocalFree);
    std::vector<std::string> result;
    for (int i = 0; arguments && i < count; ++i) result.push_back(text::toUtf8(arguments.get()[i]));
    return result;
}

std::vector<std::string> getCommandLineArguments() {
    return splitCommandLine(GetCommandLineW());
}

} // namespace common::util
