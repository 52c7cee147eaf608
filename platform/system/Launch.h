#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "platform/system/Identity.h"
#include "platform/system/Process.h"

namespace platform {

// NAME=value, each an element.
using EnvironmentList = std::vector<std::string>;

struct Launch {
    // With the program's name first. A name without a folder is looked for beside the caller, in the current
    // folder, among the system's programs and where the host keeps its own.
    std::vector<std::wstring> arguments;
    Identity identity;
    // Another file to run under that name.
    std::filesystem::path program = {};
    // The caller's current one when empty.
    std::filesystem::path folder = {};
    EnvironmentList environment = currentEnvironment();
    // It does not share our standard streams, whose readers would otherwise wait for its end.
    bool isDetached = false;
    // What it prints, nobody sees. Its errors still reach whoever looks at ours.
    bool isWindowless = false;
    // An open file that becomes its standard input.
    int input = -1;
    // And one that becomes its standard output and error.
    int output = -1;

    static EnvironmentList currentEnvironment();
};

// What a program of the system finds that it starts for somebody.
EnvironmentList environmentOf(const Identity& identity);

// The file that runs under this name. The host keeps the system's programs in another place than the machine
// shows.
std::filesystem::path findProgram(const std::filesystem::path& name);

// Returns an error code. The caller need not watch the process: its exit code is noted when it ends.
DWORD launch(const Launch& what, std::shared_ptr<HostProcess>& process);

} // namespace platform
