#pragma once

#include <cstdio>
#include <string>

// Gives the test's machine a screen in memory, with a window manager. The machine's programs and the test
// itself use it. Held keys don't repeat, unless a test calls "xset r on". Needs a TestMachine.
class MachineScreen {
public:
    // Options of tools/screen can follow the size: "1280x800 --without DAMAGE".
    explicit MachineScreen(const std::string& size = "1280x800");
    ~MachineScreen();
    MachineScreen(const MachineScreen&) = delete;
    MachineScreen& operator=(const MachineScreen&) = delete;

private:
    std::FILE* const _program;
};
