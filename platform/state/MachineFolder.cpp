#include "platform/state/MachineFolder.h"

#include <pwd.h>
#include <unistd.h>

#include <cstdlib>

#include "platform/state/PrivateFolder.h"

namespace platform {

std::filesystem::path machineFolder() {
    std::filesystem::path folder = machineFolderOf(std::getenv);
    // A relative path would mean another machine after each change of the current folder, so it is not
    // created. See Database.cpp.
    if (folder.is_relative()) return folder;
    makePrivateFolder(folder);
    return folder;
}

bool machineExists() {
    std::error_code ignored;
    return std::filesystem::exists(std::filesystem::path(machineFolderOf(std::getenv)) / "machine.db",
                                   ignored);
}

std::string machineFolderOf(const std::function<const char*(const char* name)>& variable) {
    if (const char* named = variable("MACHINE_DIR"); named && *named) return named;
    if (const char* state = variable("XDG_STATE_HOME"); state && *state == '/') {
        return std::string(state) + "/remote-support/machine";
    }
    const char* home = variable("HOME");
    if (!home || *home != '/') {
        const passwd* user = getpwuid(geteuid());
        home = user ? user->pw_dir : "/";
    }
    return std::string(home) + "/.local/state/remote-support/machine";
}

} // namespace platform
