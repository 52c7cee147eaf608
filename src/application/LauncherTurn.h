#pragma once

#include <string>
#include <vector>

#include "common/ScopedHandle.h"
#include "system/ApplicationType.h"

namespace common {

// Lets the launchers in a folder work one after the other, as long as it lives. So the second one of a double
// click finds what the first has written and started, instead of making an installation of its own.
class LauncherTurn {
public:
    // Whoever is started by the client itself has nothing to wait for, and agents are installed by their
    // setup.
    LauncherTurn(const std::vector<std::string>& arguments, helper::ApplicationType type);
    ~LauncherTurn();
    LauncherTurn(const LauncherTurn&) = delete;
    LauncherTurn& operator=(const LauncherTurn&) = delete;

private:
    ScopedHandle _mutex;
};

} // namespace common
