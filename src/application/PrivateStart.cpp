#include "application/PrivateStart.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "application/AppHandlerExitCode.h"
#include "application/LauncherTurn.h"
#include "common/AtomicFile.h"
#include "common/Folders.h"
#include "common/OwnFile.h"
#include "common/ScopedHandle.h"
#include "common/SystemError.h"
#include "common/params/CommandLineParams.h"
#include "common/params/MainFile.h"
#include "common/params/Parameters.h"
#include "platform/system/FileOwner.h"
#include "system/AgentPrograms.h"
#include "system/AppletFolder.h"
#include "system/ProcessState.h"
#include "system/ProgramStart.h"
#include "system/Services.h"
#include "system/SessionProcesses.h"
#include "system/SignCertificate.h"
#include "system/SignedProgram.h"
#include "text/Quoting.h"
#include "text/Random.h"
#include "text/Text.h"
#include "winuser.h"

namespace common {
namespace {

namespace fs = std::filesystem;

// It can hold the PIN, which goes to no technician, as with all files of that kind.
constexpr auto originFile = "origin.json";
// Whoever still copies is done by then.
constexpr std::chrono::hours longestStart(1), longestAbsence(24);

constexpr const char* programs[] = {
#include "ProgramNames.inc"
};

// At the session's end the folder goes with all that is in it, and until then its programs may load what lies
// beside them. So it is one that the client has made, or lies where the computer's programs are: nobody keeps
// anything else there. And nobody else puts files there, and the client can.
bool isOwnPlace(const fs::path& folder) {
    return util::isClientsPlace(folder) && !platform::isSharedFolder(folder) &&
           !util::createPrivateDirectory(folder / "appdata");
}

std::string contentOf(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

bool write(const fs::path& path, const std::string& content) {
    return replaceFile(text::toWide(path.string()), content);
}

auto openSession(const fs::path& folder) {
    return openMainFile(folder / sessionFile, IParams::AccessLevel::ReadOnly);
}

// The session's file is written last.
bool isComplete(const fs::path& folder) {
    std::error_code unknown;
    return fs::exists(folder / sessionFile, unknown);
}

bool isOlderThan(const fs::path& folder, std::chrono::hours age) {
    std::error_code unknown;
    return fs::file_time_type::clock::now() - fs::last_write_time(folder, unknown) > age;
}

// A folder whose session has ended is about to vanish. Where that was a service's, and its user was away,
// their folder looks like one in use. It is not after a day.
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

// However often it was downloaded, by its PIN or by a link.
bool hasSessionOf(const fs::path& folder, const IParams& download) {
    const auto session = openSession(folder);
    const auto isSame = [&](const param::Text& key) {
        const auto value = download.getValue(key);
        return !value.empty() && value == session->getValue(key);
    };
    return isSame(param::PinCode) || isSame(param::SessionId);
}

// Where an earlier start for the session has gone on: who clicks twice, or has downloaded the client twice,
// gets no second one, and one that has crashed as a whole finds again what the customer has said.
fs::path findCopy(const IParams& download, const std::string& origin) {
    std::error_code ignored;
    for (fs::directory_iterator next(util::appletBaseFolder(), ignored); next != fs::directory_iterator();
         next.increment(ignored)) {
        const auto& folder = next->path();
        // What could only be put aside may hold what others have left there.
        if (folder.extension() != ".tmp") continue;
        const bool isSame = contentOf(folder / originFile) == origin || hasSessionOf(folder, download);
        if (isSame && isInUse(folder)) return folder;
        // Its start was killed, or its session ended as a service's while this user was away.
        if (!isInUse(folder) && isOlderThan(folder, longestStart)) util::removeFolder(folder);
    }
    return {};
}

// Empty for a reason that `error` tells.
fs::path makeCopy(const fs::path& here, const std::string& params, const std::string& origin,
                  std::error_code& error) {
    fs::path base, folder;
    error = std::make_error_code(std::errc::no_space_on_device);
    if (util::createAppletTempFolder(base, folder) != util::AppletFolderResult::Created) return {};
    error = copyPrograms(here, folder);
    if (!error && write(folder / originFile, origin) && write(folder / sessionFile, params)) return folder;
    if (!error) error = std::make_error_code(std::errc::no_space_on_device);
    util::deleteFolderTree(folder, nullptr);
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

std::error_code copyPrograms(const fs::path& here, const fs::path& folder) {
    std::error_code error, unknown;
    const bool isForAll = util::isAmongPrograms(folder);
    for (const auto* const name : programs) {
        if (error || !fs::exists(fs::symlink_status(here / name, unknown))) continue;
        const platform::TrustedFile program(here / name);
        // Whoever calls because the disk is full has room for a link. Among the computer's programs, its user
        // could go on to change what it leads to.
        if (program && !isForAll && program.linkTo(folder / name)) continue;
        if (program) fs::copy_file(program.path(), folder / name, error);
        // Without a program whose name somebody else has taken, a session would go on that nobody sees.
        const bool isSafe =
            !isForAll || (util::openToAll(folder / name) && util::hasOwnSigner(folder / name));
        if (!program || (!error && !isSafe)) error = std::make_error_code(std::errc::permission_denied);
    }
    return error;
}

std::string readTrusted(const fs::path& path) {
    const platform::TrustedFile file(path);
    return file ? readOwnFile(file.path()) : std::string();
}

bool isAgentHere() {
    const auto here = util::getModuleDirectory();
    // A download can bring that file, too.
    return here.parent_path() == util::agentsFolder() ||
           (util::isAmongPrograms(here) && platform::TrustedFile(here / agentFile));
}

bool isAmongOthersFiles() {
    return !isAgentHere() && platform::isSharedFolder(util::getModuleDirectory());
}

std::optional<int> startInPrivateFolder(std::vector<std::string> arguments) {
    // It stays where it has begun, and where it is to remove nothing.
    const CommandLineParams params(arguments);
    if (params.hasValue(param::RegisteredProcess) || params.hasValue(param::starterpid) ||
        params.hasValue(param::NoDel))
        return std::nullopt;
    const auto here = util::getModuleDirectory();
    if (isOwnPlace(here)) return std::nullopt;
    std::optional<LauncherTurn> turn(std::in_place, arguments, helper::ApplicationType::Attended);
    // All else beside it may be somebody else's, and never answer.
    const platform::TrustedFile file(here / sessionFile);
    // Whoever reads the PIN there can enter the session in the customer's place.
    file.closeToOthers();
    const auto session = file ? contentOf(file.path()) : "{}";
    // Without a session's file, only the place tells whose client it is.
    const auto origin = file ? session : here.string();
    const JsonFileParams download(text::toWide(file.path().string()), IParams::AccessLevel::ReadOnly);
    auto folder = findCopy(download, origin);
    std::error_code error;
    if (folder.empty()) folder = makeCopy(here, session, origin, error);
    const auto result = isOwnPlace(folder) ? runIn(folder, arguments) : std::nullopt;
    if (result) return result;
    std::fprintf(
        stderr,
        "The client can't run in %s, and has no room elsewhere. Free some room on the disk, or move it "
        "into a folder of your own.\n",
        here.c_str());
    // Who has clicked it reads no console, and may click again once there is room. Here it shows no windows
    // of its own: they would load what others may have put beside it.
    turn.reset();
    const bool isFull = error && error != std::errc::permission_denied;
    const auto reason = describeSystemError(isFull ? ERROR_DISK_FULL : ERROR_ACCESS_DENIED);
    MessageBoxW(nullptr, text::toWide(reason).c_str(), util::getModulePath().filename().wstring().c_str(),
                MB_ICONWARNING);
    return static_cast<int>(AppHandlerExitCode::UnknownErrorOccurred);
}

} // namespace common
