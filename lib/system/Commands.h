#pragma once

#include <chrono>
#include <filesystem>
#include <string>

// Programs that are run to their end.
namespace common::util {

// The command line for the tools program in the folder, or beside the running program when that is empty.
// Empty when there is no such file.
std::wstring makeToolsCommand(const std::wstring& arguments, const std::filesystem::path& folder);

// What a log may know of a command line: the program and its switches, without what they are given.
std::string maskedCommand(const std::wstring& commandLine);

// Both block until the program has ended, and are true when it returned 0. One that takes longer than the
// limit is ended.
constexpr std::chrono::seconds longestCommand{5};
bool executeCommand(const std::wstring& commandLine, std::chrono::milliseconds limit = longestCommand);
// On the desktop of whom this process serves, as the system account.
bool executeCommandInActiveSession(const std::wstring& commandLine,
                                   std::chrono::milliseconds limit = longestCommand);

} // namespace common::util
