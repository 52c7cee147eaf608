#include "support/TestMachine.h"

#include <chrono>
#include <cstdlib>
#include <stdexcept>
#include <thread>

#include "platform/machine/Restart.h"
#include "platform/state/Database.h"
#include "platform/system/Shutdown.h"

TestMachine::TestMachine() {
    auto pattern = (std::filesystem::temp_directory_path() / "machine-XXXXXX").string();
    if (!mkdtemp(pattern.data())) throw std::runtime_error("no temporary folder for the test machine");
    _folder = pattern;
    setenv("MACHINE_DIR", pattern.c_str(), 1);
    // Programs of the test must not appear on the developer's screen.
    unsetenv("DISPLAY");
    unsetenv("WAYLAND_DISPLAY");
}

TestMachine::~TestMachine() {
    if (platform::machineExists()) {
        const platform::Shutdown shutdown;
        platform::killServices();
    }
    unsetenv("MACHINE_DIR");
    // A program that is just ending may still write a file.
    std::error_code error;
    for (int attempt = 0; attempt < 100; ++attempt) {
        std::filesystem::remove_all(_folder, error);
        if (!error) return;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
}
