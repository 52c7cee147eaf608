#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "platform/system/Identity.h"
#include "platform/system/Process.h"

namespace platform {

// Texts in the form NAME=value.
using EnvironmentList = std::vector<std::string>;

struct Launch {
    // The first element is the program. A name without a folder is searched beside the caller, in the current
    // folder, among the system's programs, and in the host's folders.
    std::vector<std::wstring> arguments;
    Identity identity;
    // Another file to run under this name.
    std::filesystem::path program = {};
    // When empty, the current folder of the caller.
    std::filesystem::path folder = {};
    EnvironmentList environment = currentEnvironment();
    // The program does not share the standard streams. Otherwise their readers would wait for its end.
    bool isDetached = false;
    // The program's output is dropped. Its errors still go to the standard error output.
    bool isWindowless = false;
    // An open file for its standard input.
    int input = -1;
    // An open file for its standard output and error output.
    int output = -1;

    static EnvironmentList currentEnvironment();
};

// The environment of a program that the system starts for a user.
EnvironmentList environmentOf(const Identity& identity);

// The file to run for this name. The host has the system's programs in another folder than the machine shows.
std::filesystem::path findProgram(const std::filesystem::path& name);

// Starts a program and returns an error code. The caller need not watch the process: its exit code is stored
// when it ends.
DWORD launch(const Launch& what, std::shared_ptr<HostProcess>& process);

} // namespace platform
