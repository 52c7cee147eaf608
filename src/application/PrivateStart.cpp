#include "application/PrivateStart.h"

#include <chrono>
#include <cstdio>
#include <filesystem>

#include "application/AppHandlerExitCode.h"
#include "common/Files.h"
#include "common/Folders.h"
#include "common/ScopedHandle.h"
#include "common/SystemError.h"
#include "common/params/CommandLineParams.h"
#include "common/params/MainFile.h"
#include "common/params/Parameters.h"
#include "system/AppletFolder.h"
#include "system/Installation.h"
#include "system/ProcessState.h"
#include "system/ProgramStart.h"
#include "system/Services.h"
#include "system/SessionProcesses.h"
#include "text/Quoting.h"
#include "text/Text.h"
#include "winuser.h"

namespace common {
namespace {

namespace fs = std::filesystem;

constexpr std::chrono::hours longestStart(1), longestAbsence(24);

constexpr const char* programs[] = {
#include "ProgramNames.inc"
};

auto openSession(const fs::path& folder) {
    return openMainFile(folder / sessionFile, IParams::AccessLevel::ReadOnly);
}

// A start writes the session's file last.
bool isComplete(const fs::path& folder) {
    std::error_code unknown;
    return fs::exists(folder / sessionFile, unknown);
}

bool isOlderThan(const fs::path& folder, std::chrono::hours age) {
    std::error_code unknown;
    return fs::file_time_type::clock::now() - fs::last_write_time(folder, unknown) > age;
}

// After an elevation, the session may end while its user is signed out, and nobody notes that here. So the
// folder counts as in use for a day.
bool isInUse(const fs::path& folder) {
    const auto isAtWork = [&] {
        return serviceutils::hasServiceOf(folder) ||
               !wts::FindProcessesByPath(
                    folder / text::toUtf8(helper::GetExecutableName(helper::ApplicationType::ProcessChecker)))
                    .empty();
    };
    return isComplete(folder) && !openSession(folder)->getBool(param::SessionEnded, false) &&
           (!isOlderThan(folder, longestAbsence) || isAtWork());
}

// The customer may have downloaded the client twice, by the PIN and by a link.
bool hasSessionOf(const fs::path& folder, const IParams& download) {
    const auto session = openSession(folder);
    const auto isSame = [&](const param::Text& key) {
        const auto value = download.getValue(key);
        return !value.empty() && value == session->getValue(key);
    };
    return isSame(param::PinCode) || isSame(param::SessionId);
}

// The folder where this session's client has started before. A customer who clicks twice gets one client, and
// a client that has crashed finds the customer's answers.
fs::path findCopy(const IParams& download) {
    std::error_code ignored;
    for (fs::directory_iterator next(util::appletBaseFolder(), ignored); next != fs::directory_iterator();
         next.increment(ignored)) {
        const auto& folder = next->path();
        // Other folders here are leftovers that removeFolder has renamed.
        if (folder.extension() != ".tmp") continue;
        if (isInUse(folder)) {
            if (hasSessionOf(folder, download)) return folder;
        } else if (isOlderThan(folder, longestStart)) {
            // The start was killed, or the session has ended while the user was signed out.
            util::removeFolder(folder);
        }
    }
    return {};
}

// Empty for a reason that `error` tells.
fs::path makeCopy(const fs::path& here, std::error_code& error) {
    error = std::make_error_code(std::errc::no_space_on_device);
    const auto folder = util::createAppletTempFolder();
    if (folder.empty()) return {};
    error = copyPrograms(here, folder);
    // A customer may call because the disk is full. Links take no room.
    if (error && !copyPrograms(here, folder, true)) error.clear();
    const auto session = readFile(here / sessionFile);
    const auto write = [&] { return replaceFile(folder / sessionFile, session.empty() ? "{}" : session); };
    // The second time takes room beside the first, as the client's next file does. Without that file its
    // processes don't find each other.
    if (!error && write() && write()) return folder;
    if (!error) error = std::make_error_code(std::errc::no_space_on_device);
    util::removeFolder(folder);
    return {};
}

std::optional<int> runIn(const fs::path& folder, std::vector<std::string> arguments) {
    const auto program = folder / text::toUtf8(helper::GetExecutableName(helper::ApplicationType::Attended));
    arguments.front() = program.string();
    std::vector<std::wstring> line;
    for (const auto& argument : arguments) line.push_back(text::toWide(argument));
    util::ProgramStart start{text::commandLine(line)};
    start.folder = text::toWide(folder.string());
    PROCESS_INFORMATION information{};
    if (!util::startProgram(program, start, information)) return std::nullopt;
    const ScopedHandle process(information.hProcess), thread(information.hThread);
    return util::waitForProcessExitCodeWithTimeout(process.get(), INFINITE);
}

} // namespace

std::unique_ptr<ProcessMutex> takeLauncherTurn() {
    auto turn = std::make_unique<ProcessMutex>(
        "VeyradeskLauncher in " + util::getModuleDirectory().filename().string(), ProcessMutex::InSession);
    // A prompt for an administrator's rights may stay open for ever.
    turn->takeTurn(std::chrono::seconds(60));
    return turn;
}

std::error_code copyPrograms(const fs::path& here, const fs::path& folder, bool asLinks) {
    std::error_code error, unknown;
    for (const auto* const name : programs) {
        if (error || !fs::exists(here / name, unknown)) continue;
        if (asLinks) {
            fs::remove(folder / name, unknown);
            fs::create_hard_link(here / name, folder / name, error);
        } else {
            fs::copy_file(here / name, folder / name, error);
        }
    }
    return error;
}

std::optional<int> startInPrivateFolder(std::vector<std::string> arguments) {
    // The client's own processes start it with these parameters, in the folder where they run.
    const CommandLineParams params(arguments);
    if (params.hasValue(param::RegisteredProcess) || params.hasValue(param::starterpid) ||
        params.hasValue(param::NoDel))
        return std::nullopt;
    const auto here = util::getModuleDirectory();
    if (Installation::own().isSessionsOwn && !util::createPrivateDirectory(here / "appdata"))
        return std::nullopt;
    auto turn = takeLauncherTurn();
    auto folder = findCopy(JsonFileParams(here / sessionFile, IParams::AccessLevel::ReadOnly));
    std::error_code error;
    if (folder.empty()) folder = makeCopy(here, error);
    const auto result = !folder.empty() ? runIn(folder, arguments) : std::nullopt;
    if (result) return result;
    std::fprintf(
        stderr,
        "The client can't run in %s, and has no room elsewhere. Free some room on the disk, or move it "
        "into a folder of your own.\n",
        here.c_str());
    // The customer sees no console.
    turn.reset();
    const bool isFull = error == std::errc::no_space_on_device;
    const auto reason = describeSystemError(isFull ? ERROR_DISK_FULL : ERROR_ACCESS_DENIED);
    MessageBoxW(nullptr, text::toWide(reason).c_str(), util::getModulePath().filename().wstring().c_str(),
                MB_ICONWARNING);
    return static_cast<int>(AppHandlerExitCode::UnknownErrorOccurred);
}

} // namespace common
