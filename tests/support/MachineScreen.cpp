#include "support/MachineScreen.h"

#include <cstdlib>
#include <stdexcept>

#include "platform/state/Settings.h"
#include "support/Built.h"
#include "support/HostPrograms.h"
#include "support/Installation.h"

MachineScreen::MachineScreen(const std::string& size)
    : _program(popen(("exec " + built("tools/screen") + " > /dev/null --size " + size).c_str(), "we")) {
    if (!_program || !Installation::waitFor([] { return !platform::setting("display").empty(); }))
        throw std::runtime_error("the machine gets no screen");
    setenv("DISPLAY", platform::setting("display").c_str(), 1);
    setenv("XAUTHORITY", platform::setting("display-authority").c_str(), 1);
    // Without this, a busy computer may take a short press for a long one, and repeat the letter.
    runOnHost("xset r off");
}

MachineScreen::~MachineScreen() {
    unsetenv("DISPLAY");
    unsetenv("XAUTHORITY");
    pclose(_program);
}
