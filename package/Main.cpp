// The one file that brings unattended access to a computer: all programs of the agent, and what puts them to
// work. The service's servers hand it out, and the agent itself starts it for an update.
//
//   unattended-updater.exe -settings URL [-WtsStartingSessionId ID] [-WtsStartingUsername NAME]
//   unattended-updater.exe -serviceId NAME -wd FOLDER
//   unattended-updater.exe -arguments NAME                  which system/PrivateText.h keeps from others
//
// Everybody on the computer can read a command line, and the address brings the company's token to whoever is
// the first there. So whoever installs by hand or by a script has it come from the input, with "-" as the
// URL.

#include "Package.h"

int main() {
    return package::run();
}
