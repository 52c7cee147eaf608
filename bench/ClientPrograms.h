#pragma once

#include <sys/types.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "support/Keeper.h"
#include "support/TestMachine.h"

// The client's processes accept links only from the client's own programs, which they know by their files. So
// a benchmark with such links plays two programs: the main process, which measures, and the windows, which
// answer.
namespace clientprograms {

constexpr char mainProcess[] = "VeyradeskService.exe";
constexpr char windows[] = "VeyradeskUi.exe";

inline bool runsAs(const std::string& program) {
    return std::filesystem::canonical("/proc/self/exe").filename() == program;
}

// Starts the benchmark again as the main process, on a new simulated machine. `prepare` can change the
// machine first.
inline int runAsMainProcess(
    int count, char** arguments, void (*prepare)() = [] {}) {
    splitOff();
    const TestMachine machine;
    prepare();
    for (const auto* const name : {windows, mainProcess})
        std::filesystem::copy_file("/proc/self/exe", machine.folder() / name);
    std::string command = "'" + (machine.folder() / mainProcess).string() + "'";
    for (int i = 1; i < count; ++i) command += std::string(" '") + arguments[i] + "'";
    return std::system(command.c_str()) == 0 ? EXIT_SUCCESS : EXIT_FAILURE;
}

// Starts the process of the windows. The caller must call waitpid for it.
inline pid_t startWindows(const char* argument = "") {
    const auto program = std::filesystem::canonical("/proc/self/exe").replace_filename(windows);
    const pid_t process = fork();
    if (process != 0) return process;
    execl(program.c_str(), windows, argument, nullptr);
    _exit(EXIT_FAILURE);
}

} // namespace clientprograms
