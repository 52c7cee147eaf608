#include "process-checker/ServicePlace.h"

#include <algorithm>
#include <chrono>
#include <map>
#include <string>
#include <vector>

#include "application/PrivateStart.h"
#include "common/AtomicFile.h"
#include "common/Folders.h"
#include "common/OwnFile.h"
#include "common/SlowQuestions.h"
#include "common/params/JsonFileParams.h"
#include "common/params/MainFile.h"
#include "common/params/Parameters.h"
#include "consent/Answers.h"
#include "session/ChatLog.h"
#include "session/LentScreen.h"
#include "system/AgentPrograms.h"
#include "system/ConsoleUser.h"
#include "system/Services.h"
#include "system/SessionProcesses.h"
#include "system/SessionStore.h"
#include "system/Sessions.h"
#include "system/SignCertificate.h"
#include "system/UnreturnedItems.h"
#include "system/UsersFolder.h"
#include "text/Random.h"
#include "text/Text.h"

namespace solvane::processchecker {

using namespace common;

namespace {

namespace fs = std::filesystem;

constexpr std::chrono::seconds longestReading(15);

fs::path answersFile() {
    return SessionStore::fileOf(SessionStore::Content::Answers);
}

bool write(const fs::path& path, const std::string& content) {
    return replaceFile(text::toWide(path.string()), content);
}

// Whoever still registers a service there is done by then.
bool isOld(const fs::path& folder) {
    std::error_code unknown;
    return fs::file_time_type::clock::now() - fs::last_write_time(folder, unknown) > std::chrono::hours(1);
}

// Everybody may run it, and only its owner write there.
bool openToReaders(const fs::path& path) {
    using fs::perms;
    std::error_code error;
    fs::permissions(
        path,
        perms::owner_all | perms::group_read | perms::group_exec | perms::others_read | perms::others_exec,
        error);
    return !error;
}

// What a service needs to begin, while the client that it is for still runs. Whose that is, its own file may
// say as its user likes.
bool keepStart(const fs::path& folder) {
    DWORD session = wts::noSession;
    ProcessIdToSessionId(GetCurrentProcessId(), &session);
    const std::map<std::string, std::string> whose{
        {param::WtsStartingSessionId.name, std::to_string(session)},
        {param::WtsStartingUsername.name, text::toUtf8(wts::GetSessionDomainAndUserName(session))}};
    const auto copy = [&](const char* name) {
        return write(folder / name, readTrusted(util::getModuleDirectory() / name));
    };
    return copy(sessionFile) && copy("mandatory.json") &&
           JsonFileParams(text::toWide((folder / "pc.json").string()), IParams::AccessLevel::ReadWrite)
               .setValues(whose);
}

struct KeptFile {
    fs::path path;
    std::string content;
    fs::file_time_type time;
};

// By where they lie in the folder, and the answers last: with them, all is there. Whose it is can lead the
// system elsewhere, fill it, or never answer.
std::vector<KeptFile> readSession(const fs::path& first, DWORD session, const std::wstring& name) {
    constexpr std::size_t mostFiles = 100;
    const util::AsConsoleUser user(session);
    if (user.isMissing()) return {};
    // A last click in the windows counts. And who has crashed meanwhile may have come again.
    for (const auto kind : {helper::ApplicationType::AttendedUi, helper::ApplicationType::Attended}) {
        const auto program = first / text::toUtf8(helper::GetExecutableName(kind));
        for (int i = 0; i < 30 && !wts::FindProcessesByPath(program).empty(); ++i) Sleep(100);
        wts::KillProcessesByPath(program);
    }
    std::vector<KeptFile> files;
    std::error_code missing;
    const auto take = [&](const fs::path& path) {
        if (!fs::is_regular_file(fs::symlink_status(path, missing))) return;
        files.push_back(
            {path.lexically_relative(first), readOwnFile(path), fs::last_write_time(path, missing)});
    };
    const auto own = util::usersFoldersIn(first, name);
    for (const auto& folder : {own.ofWindows, own.ofService}) {
        for (const auto& file : fs::directory_iterator(folder, missing))
            if (files.size() < mostFiles) take(file);
    }
    const auto answers = first / answersFile();
    take(first / service::LentScreen::markFile().filename());
    take(first / sessionFile);
    take(first / SessionStore::fileOf(SessionStore::Content::Chat));
    take(outdatedMarkOf(text::toWide(answers.string())));
    take(answers);
    return files;
}

} // namespace

fs::path placeForService() {
    const auto here = util::getModuleDirectory();
    if (util::isAmongPrograms(here)) return here;
    const auto services = util::agentsFolder().parent_path() / "Veyradesk Remote Support Sessions";
    std::error_code missing;
    fs::create_directory(services, missing);
    openToReaders(services);
    // Of sessions whose end was cut off.
    for (const auto& folder : fs::directory_iterator(services, missing))
        if (isOld(folder) && !serviceutils::hasServiceOf(util::firstFolderOf(folder)))
            util::removeFolder(folder);

    // Closed until all is there.
    const auto folder = services / util::generateRandomString(8);
    const bool isMade = !util::createPrivateDirectory(folder) && !copyPrograms(here, folder);
    const fs::directory_iterator files(folder, missing);
    // Nobody can change them any more.
    const bool isWhole = isMade && std::all_of(begin(files), end(files), [](const auto& file) {
                             return openToReaders(file) && util::hasOwnSigner(file);
                         });
    if (isWhole && write(folder / util::firstFolderFile, here.string()) &&
        openToReaders(folder / util::firstFolderFile) && keepStart(folder) && openToReaders(folder))
        return folder;
    util::removeFolder(folder);
    return {};
}

void takeSession(const IParams& params) {
    const auto first = util::firstFolderOf(), here = util::getModuleDirectory();
    std::error_code missing;
    if (first == here || fs::exists(here / answersFile(), missing)) return;
    static SlowQuestions<std::vector<KeptFile>> questions;
    const auto session = static_cast<DWORD>(params.getInt(param::WtsStartingSessionId, 0));
    const auto user = params.getValue(param::WtsStartingUsername);
    const auto read = [=] { return readSession(first, session, text::toWide(user)); };
    for (const auto& file : questions.get(first.wstring(), {}, read, longestReading)) {
        const auto path = here / file.path;
        if (path.parent_path() != here) util::createPrivateDirectory(path.parent_path());
        write(path, file.content);
        fs::last_write_time(path, file.time, missing);
    }
    // The files were theirs, and could speak for another user.
    SessionStore answers(params, SessionStore::Content::Answers), chat(params, SessionStore::Content::Chat);
    consent::Answers(answers.content(), true).keepOnly(user);
    service::ChatLog::giveTo(user, answers.content(), chat.content());
    for (const auto* const key :
         {UnreturnedItems::linesKey, UnreturnedItems::filesKey, UnreturnedItems::downloadsKey})
        UnreturnedItems(chat.content(), key).giveTo(user);
}

} // namespace solvane::processchecker
