#include "process-checker/ServicePlace.h"

#include <algorithm>
#include <chrono>
#include <fstream>
#include <map>
#include <string>

#include "application/PrivateStart.h"
#include "common/Files.h"
#include "common/Folders.h"
#include "common/params/JsonFileParams.h"
#include "common/params/MainFile.h"
#include "common/params/Parameters.h"
#include "system/AgentPrograms.h"
#include "system/AppletFolder.h"
#include "system/ConsoleUser.h"
#include "system/Installation.h"
#include "system/Services.h"
#include "system/SessionProcesses.h"
#include "system/SessionStore.h"
#include "system/Sessions.h"
#include "system/SignCertificate.h"
#include "system/SignedProgram.h"
#include "system/UsersFolder.h"
#include "text/Random.h"
#include "text/Text.h"

namespace solvane::processchecker {

using namespace common;

namespace {

namespace fs = std::filesystem;

fs::path answersFile() {
    return SessionStore::fileOf(SessionStore::Content::Answers);
}

// In less time, a service may still be on its way into this folder.
bool isOld(const fs::path& folder) {
    std::error_code unknown;
    return fs::file_time_type::clock::now() - fs::last_write_time(folder, unknown) > std::chrono::hours(1);
}

// The system will run these programs, so our signer must have signed each. All users may run them.
bool areOwn(const fs::path& programs) {
    const fs::directory_iterator files(programs);
    return std::all_of(begin(files), end(files), [](const fs::path& program) {
        return util::openToAll(program) && util::hasOwnSigner(program);
    });
}

// Copies what the service needs for its start, while the user's client still runs. The user could change the
// name and the session in the files, so Windows is asked for these two.
bool keepStart(const fs::path& folder) {
    DWORD session = wts::noSession;
    ProcessIdToSessionId(GetCurrentProcessId(), &session);
    const std::map<std::string, std::string> whose{
        {param::WtsStartingSessionId.name, std::to_string(session)},
        {param::WtsStartingUsername.name, text::toUtf8(wts::GetSessionDomainAndUserName(session))}};
    const auto copy = [&](const char* name) {
        return replaceFile(folder / name, readFile(util::getModuleDirectory() / name));
    };
    return copy(sessionFile) && copy("mandatory.json") &&
           JsonFileParams(folder / "pc.json", IParams::AccessLevel::ReadWrite).setValues(whose);
}

using KeptFiles = std::map<fs::path, std::string>;

// The session's files, by their places in the first folder. They are read with the user's rights, since a
// link there could lead to files that the user may not read.
KeptFiles readSession(const fs::path& first, DWORD session, const std::wstring& name) {
    const util::AsConsoleUser user(session);
    if (user.isMissing()) return {};
    // The windows and the main process end first, so that the customer's last click is in the files.
    for (const auto kind : {helper::ApplicationType::AttendedUi, helper::ApplicationType::Attended}) {
        const auto program = first / text::toUtf8(helper::GetExecutableName(kind));
        for (int i = 0; i < 30 && !wts::FindProcessesByPath(program).empty(); ++i) Sleep(100);
        wts::KillProcessesByPath(program);
    }
    KeptFiles files;
    std::error_code missing;
    const auto take = [&](const fs::path& path) {
        if (fs::is_regular_file(fs::symlink_status(path, missing)))
            files[path.lexically_relative(first)] = readFile(path);
    };
    for (const auto& file :
         {fs::path(sessionFile), SessionStore::fileOf(SessionStore::Content::Chat), answersFile()})
        take(first / file);
    const auto own = util::usersFoldersIn(first, name);
    for (const auto& folder : {own.ofWindows, own.ofService})
        for (const auto& file : fs::directory_iterator(folder, missing)) take(file);
    return files;
}

} // namespace

fs::path placeForService() {
    const auto here = util::getModuleDirectory();
    if (Installation::own().isProtected && Installation::own().isSessionsOwn) return here;
    const auto services = util::agentsFolder().parent_path() / "Veyradesk Remote Support Sessions";
    std::error_code missing;
    fs::create_directory(services, missing);
    // Folders of sessions that could not remove them.
    for (const auto& folder : fs::directory_iterator(services, missing))
        if (isOld(folder) && !serviceutils::hasServiceOf(firstFolderOf(folder))) util::removeFolder(folder);

    const auto folder = services / util::generateRandomString(8);
    // Closed to users until all is there. A user who opens a file early could change it later.
    const bool isWhole = !util::createPrivateDirectory(folder) && !copyPrograms(here, folder) &&
                         areOwn(folder) && keepStart(folder);
    // The user's windows read this file.
    if (isWhole && std::ofstream(folder / firstFolderFile) << here.string() << std::flush) {
        fs::permissions(folder, fs::perms(0755), missing);
        return folder;
    }
    util::removeFolder(folder);
    return {};
}

void takeSession(const IParams& params) {
    const auto first = Installation::own().first, here = util::getModuleDirectory();
    std::error_code missing;
    if (first == here || fs::exists(here / answersFile(), missing)) return;
    const auto session = static_cast<DWORD>(params.getInt(param::WtsStartingSessionId, 0));
    const auto user = params.getValue(param::WtsStartingUsername);
    for (const auto& [path, content] : readSession(first, session, text::toWide(user))) {
        if (path.has_parent_path()) util::createPrivateDirectory(here / path.parent_path());
        replaceFile(here / path, content);
    }
}

} // namespace solvane::processchecker
