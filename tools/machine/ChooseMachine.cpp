#include "ChooseMachine.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>

#include "platform/state/MachineFolder.h"
#include "platform/system/ProcessTable.h"

void chooseMachine(bool saysSo) {
    if (const char* chosen = std::getenv("MACHINE_DIR"); chosen && *chosen) return;
    const auto build = platform::ownExecutable().parent_path().parent_path();
    const int lock = open((build / "demo.lock").c_str(), O_RDONLY | O_CLOEXEC);
    const bool isAtWork = lock >= 0 && flock(lock, LOCK_SH | LOCK_NB) != 0;
    if (lock >= 0) close(lock);
    if (isAtWork) {
        setenv("MACHINE_DIR", (build / "demo/machine").c_str(), 1);
    } else if (saysSo) {
        std::fprintf(stderr, "No ./run is at work here; this is the machine in %s.\n",
                     platform::machineFolderOf(std::getenv).c_str());
    }
}
