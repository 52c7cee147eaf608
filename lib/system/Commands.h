#pragma once

#include <filesystem>
#include <string>

// Programs that are run to their end.
namespace common::util {

// The command line for the tools program in the folder, or beside the running program when that is empty.
// Empty when there is no such file.
std::wstring makeToolsCommand(const std::wstring& arguments, const std::filesystem::path& folder);

// Both block until the program has ended, and are true when it returned 0.
bool executeCommand(const std::wstring& commandLine);
// On the desktop of whoever uses the computer's own screen, as the system account.
bool executeCommandInActiveSession(const std::wstring& commandLine);

} // namespace common::util
