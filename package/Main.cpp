// The one file that brings unattended access to a computer: all programs of the agent, and what puts them to
// work. The service's servers hand it out, and the agent itself starts it for an update.
//
//   unattended-updater.exe -settings URL [-WtsStartingSessionId ID] [-WtsStartingUsername NAME]
//   unattended-updater.exe -serviceId NAME -wd FOLDER

#include "Package.h"

int main() {
    return package::run();
}
