// The installer of the agent, one file with all of its programs. A user downloads it from the servers and
// starts it. For an update, the agent does.
//
//   unattended-updater.exe -settings URL [-WtsStartingSessionId ID] [-WtsStartingUsername NAME]
//   unattended-updater.exe -serviceId NAME -wd FOLDER

#include "Package.h"

int main() {
    return package::run();
}
