#pragma once

#include <chrono>
#include <filesystem>
#include <string>

// Runs programs and waits for their end.
namespace common::util {

// The command line of the tools program. It lies in the folder, or beside the running program when the folder
// is empty. Returns an empty text when there is no such file.
std::wstring makeToolsCommand(const std::wstring& arguments, const std::filesystem::path& folder);

// A command line for the log: the program and its switches, without their values.
std::string maskedCommand(const std::wstring& commandLine);

// Both wait for the program's end and return whether its exit code was 0. They end a program that takes
// longer than the limit.
constexpr std::chrono::seconds longestCommand{5};
bool executeCommand(const std::wstring& commandLine, std::chrono::milliseconds limit = longestCommand);
// As the system account, on the desktop of the user whom this process serves.
bool executeCommandInActiveSession(const std::wstring& commandLine,
                                   std::chrono::milliseconds limit = longestCommand);

} // namespace common::util
