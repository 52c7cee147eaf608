// Knows one command, which removes an installation after its last process has ended:
//
//     cmd.exe /c "for /l ... rd /s /q "FOLDER" ..."
//
// It refuses all other commands, and a folder that is no installation or belongs to a build. To see the
// client remove itself, run it from a copy.

#include <chrono>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <regex>
#include <set>
#include <string>
#include <thread>

#include "platform/state/Accounts.h"
#include "platform/state/MachineFolder.h"
#include "platform/system/Identity.h"
#include "platform/system/Journal.h"
#include "platform/system/ProcessTable.h"
#include "text/Text.h"

namespace {

namespace fs = std::filesystem;

bool isInstallation(const fs::path& folder) {
    if (folder != folder.lexically_normal() || fs::is_symlink(folder) || !fs::is_directory(folder) ||
        fs::exists(folder.parent_path() / "CMakeCache.txt")) {
        return false;
    }
    for (const auto& entry : fs::directory_iterator(folder)) {
        const auto name = entry.path().filename().string();
        if (name.rfind("Veyradesk", 0) == 0 && entry.path().extension() == ".exe") return true;
    }
    return false;
}

// Only an administrator may write in another user's profile, by whatever path.
bool isOpenToUs(const fs::path& folder) {
    const auto profiles = fs::weakly_canonical(platform::machineFolder()) / "users";
    const auto place = fs::weakly_canonical(folder).lexically_relative(profiles);
    const auto identity = platform::processIdentity();
    const auto user = platform::findAccount(identity.sid);
    return identity.isAdministrator() || *place.begin() == ".." ||
           (user && *place.begin() == text::toUtf8(user->name));
}

// Takes as long as `ping` with five answers: four seconds.
void ping() {
    std::this_thread::sleep_for(std::chrono::seconds(4));
}

// Keeps running programs, as Windows does: an installer may still wait for the user's consent.
void removeUnused(const fs::path& path, const std::set<fs::path>& running) {
    if (running.count(path)) return;
    std::error_code failure;
    if (fs::is_directory(fs::symlink_status(path, failure))) {
        for (const auto& entry : fs::directory_iterator(path, failure)) removeUnused(entry, running);
    }
    fs::remove(path, failure);
}

// Returns whether the folder is gone.
bool tryToRemove(const fs::path& folder) {
    for (int attempts = 10; attempts > 0; --attempts) {
        ping();
        std::set<fs::path> running;
        for (const auto& program : platform::runningProcesses()) running.insert(program.executable);
        removeUnused(folder, running);
        if (!fs::exists(folder)) return true;
    }
    return false;
}

int report(bool isGone, const fs::path& folder) {
    platform::journal((isGone ? "removed the installation in " : "could not remove the installation in ") +
                      folder.string());
    return isGone ? 0 : 1;
}

// Splitting the command line has removed the quotes.
int runOrder(const std::string& order) {
    static const std::regex cleanUp(
        "for /l %x in \\(1,1,10\\) do @\\(ping 127.0.0.1 -n 5 & rd /s /q (/.+) & if not exist (/.+) exit\\)");
    std::smatch parts;
    if (std::regex_match(order, parts, cleanUp) && parts[1] == parts[2] && isInstallation(parts[1].str()) &&
        isOpenToUs(parts[1].str()))
        return report(tryToRemove(parts[1].str()), parts[1].str());
    platform::journal("refused to run " + order);
    return 1;
}

} // namespace

int main(int count, char** arguments) try {
    if (count < 3 || std::string_view(arguments[1]) != "/c") {
        std::fputs("usage: cmd.exe /c ORDER\n", stderr);
        return 1;
    }
    std::string order = arguments[2];
    for (int i = 3; i < count; ++i) order += std::string(" ") + arguments[i];
    return runOrder(order);
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
