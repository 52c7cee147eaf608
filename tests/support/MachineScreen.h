#pragma once

#include <cstdio>
#include <string>

// A screen in memory for the test's machine, with a window manager, as ./run gives it one in a window. The
// programs that the machine starts see it, and so does the test itself. Held keys don't repeat, unless a test
// switches that on with "xset r on". Needs a TestMachine.
class MachineScreen {
public:
    // Other options of tools/screen may follow: "1280x800 --without DAMAGE".
    explicit MachineScreen(const std::string& size = "1280x800");
    ~MachineScreen();
    MachineScreen(const MachineScreen&) = delete;
    MachineScreen& operator=(const MachineScreen&) = delete;

private:
    std::FILE* const _program;
};
