// Knows three orders. The first two remove an installation after its last process has ended; the second one
// also removes the service whose command it is. The third starts that one.
//
//     cmd.exe /c "for /l ... rd /s /q "FOLDER" ..."
//     cmd.exe /c "for /l ... rd /s /q "FOLDER" ... sc delete "SERVICE" ..."
//     cmd.exe /c "sc start "SERVICE""
//
// Anything else is refused, and so is a folder that is no installation or belongs to a build: to see the
// client remove itself, run it from a copy.

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <functional>
#include <initializer_list>
#include <regex>
#include <set>
#include <string>
#include <thread>

#include "platform/machine/Services.h"
#include "platform/state/Accounts.h"
#include "platform/state/MachineFolder.h"
#include "platform/system/Identity.h"
#include "platform/system/Journal.h"
#include "platform/system/ProcessTable.h"
#include "text/Text.h"
#include "winreg.h"
#include "winsvc.h"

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

// Nobody but an administrator gets into another user's profile, whichever way leads there.
bool isOpenToUs(const fs::path& folder) {
    const auto profiles = fs::weakly_canonical(platform::machineFolder()) / "users";
    const auto place = fs::weakly_canonical(folder).lexically_relative(profiles);
    const auto identity = platform::processIdentity();
    const auto user = platform::findAccount(identity.sid);
    return identity.isAdministrator() || *place.begin() == ".." ||
           (user && *place.begin() == text::toUtf8(user->name));
}

// Four seconds pass between five answers.
void ping() {
    std::this_thread::sleep_for(std::chrono::seconds(4));
}

// What runs stays, as on Windows: it may be an installer that somebody has yet to allow.
void removeUnused(const fs::path& path, const std::set<fs::path>& running) {
    if (running.count(path)) return;
    std::error_code failure;
    if (fs::is_directory(fs::symlink_status(path, failure))) {
        for (const auto& entry : fs::directory_iterator(path, failure)) removeUnused(entry, running);
    }
    fs::remove(path, failure);
}

// "if not exist FOLDER/*.exe"
bool hasPrograms(const fs::path& folder) {
    std::error_code missing;
    const fs::directory_iterator files(folder, missing);
    return std::any_of(begin(files), end(files),
                       [](const auto& file) { return file.path().extension() == ".exe"; });
}

// Whether the folder is gone.
bool tryToRemove(const fs::path& folder, int attempts, const std::function<bool()>& isWanted,
                 const fs::path& moved = {}) {
    for (int attempt = 1; attempt <= attempts && isWanted(); ++attempt) {
        std::error_code missing;
        if (!moved.empty()) {
            // Into a folder of that name, where there is one.
            fs::path target = folder.string() + ".old-" + std::to_string(attempt);
            if (fs::is_directory(target)) target /= moved.filename();
            if (!fs::exists(target)) fs::rename(moved, target, missing);
        }
        if (!moved.empty() && fs::exists(moved)) {
            ping();
            continue;
        }
        std::set<fs::path> running;
        for (const auto& program : platform::runningProcesses()) running.insert(program.executable);
        removeUnused(folder, running);
        if (!fs::exists(folder)) return true;
        ping();
    }
    return false;
}

int report(bool isGone, const fs::path& folder) {
    platform::journal((isGone ? "removed the installation in " : "could not remove the installation in ") +
                      folder.string());
    return isGone ? 0 : 1;
}

// As a program of the system does it, by its name.
template <typename Act>
int withService(const std::string& name, DWORD access, Act act) {
    const auto manager = OpenSCManagerW(nullptr, nullptr, SC_MANAGER_CONNECT);
    const auto service = OpenServiceW(manager, text::toWide(name).c_str(), access);
    const bool isDone = act(service);
    CloseServiceHandle(service);
    CloseServiceHandle(manager);
    return isDone ? 0 : 1;
}

// The quotes of a command line are gone.
int runOrder(const std::string& order) {
    static const std::regex removal(
        "\\(for /l %x in \\(1,1,6\\) do @\\(\\(sc qc (.+) 8192 \\| find rd /s >nul \\|\\| exit\\) & "
        "reg delete HKLM\\\\(.+) /f /reg:64 & move (/.+)/appdata (/.+)\\.old-%x & \\(if not exist "
        "(/.+)/appdata \\(rd /s /q (/.+)\\)\\) & "
        "\\(if not exist (/.+) \\(sc delete (.+) & exit\\)\\) & ping 127.0.0.1 -n 5\\)\\) & "
        "if not exist (/.+)/\\*\\.exe sc delete (.+)");
    static const std::regex cleanUp(
        "for /l %x in \\(1,1,10\\) do @\\(ping 127.0.0.1 -n 5 & rd /s /q (/.+) & if not exist (/.+) exit\\)");
    static const std::regex start("sc start (.+)");
    std::smatch parts;
    if (std::regex_match(order, parts, start)) {
        return withService(parts[1], SERVICE_START,
                           [](SC_HANDLE service) { return StartServiceW(service, 0, nullptr); });
    }
    if (std::regex_match(order, parts, cleanUp) && parts[1] == parts[2] && isInstallation(parts[1].str()) &&
        isOpenToUs(parts[1].str())) {
        ping();
        return report(tryToRemove(parts[1].str(), 10, [] { return true; }), parts[1].str());
    }
    const auto areSame = [&](std::initializer_list<std::size_t> places) {
        return std::all_of(places.begin(), places.end(),
                           [&](auto place) { return parts[place] == parts[*places.begin()]; });
    };
    const bool isKnown =
        std::regex_match(order, parts, removal) && areSame({3, 4, 5, 6, 7, 9}) && areSame({1, 8, 10});
    const fs::path folder = isKnown ? parts[3].str() : "";
    // Who was cut short may have left no program there.
    const bool isOurs = folder == folder.lexically_normal() && !fs::is_symlink(folder) &&
                        (isInstallation(folder) || !fs::exists(folder) ||
                         folder.string().rfind(platform::machineFolder().string() + '/', 0) == 0);
    if (!isKnown || !isOurs) {
        platform::journal("refused to run " + order);
        return 1;
    }
    const std::string name = parts[1], key = parts[2];
    const auto isWanted = [&] {
        const auto service = platform::findService(text::toWide(name));
        return service && service->command.find(L"rd /s") != std::wstring::npos;
    };
    if (isWanted()) RegDeleteTreeA(HKEY_LOCAL_MACHINE, key.c_str());
    const bool isGone = tryToRemove(folder, 6, isWanted, folder / "appdata");
    if (isGone || !hasPrograms(folder)) withService(name, DELETE, DeleteService);
    return report(isGone, folder);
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
