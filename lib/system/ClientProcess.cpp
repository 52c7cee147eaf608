#include "system/ClientProcess.h"

#include <algorithm>
#include <atomic>
#include <future>
#include <map>
#include <optional>

#include "common/Folders.h"
#include "common/ScopedHandle.h"
#include "common/SlowQuestions.h"
#include "common/params/MainFile.h"
#include "system/SessionProcesses.h"
#include "system/SessionQuery.h"
#include "system/Sessions.h"
#include "system/SignCertificate.h"
#include "system/Users.h"
#include "text/Text.h"

namespace helper {
namespace {

using common::ScopedHandle;

std::atomic<DWORD> servedSession = common::wts::noSession;
std::atomic<ApplicationType> guest = ApplicationType::None;

struct Account {
    SID user;
    DWORD session;
    // The system, or an administrator who uses their rights. They can do to us what they like anyway.
    bool isTrusted;
};

bool operator==(Account one, Account other) {
    return one.session == other.session && EqualSid(&one.user, &other.user);
}

template <typename Value>
bool query(HANDLE token, TOKEN_INFORMATION_CLASS what, Value& value) {
    DWORD size = 0;
    return GetTokenInformation(token, what, &value, sizeof(value), &size);
}

std::optional<Account> accountOf(HANDLE process) {
    ScopedHandle token;
    struct {
        TOKEN_USER user;
        SID room;
    } owner{};
    TOKEN_ELEVATION elevation{};
    DWORD session = 0;
    if (!OpenProcessToken(process, TOKEN_QUERY, token.receive()) || !query(token.get(), TokenUser, owner) ||
        !query(token.get(), TokenElevation, elevation) || !query(token.get(), TokenSessionId, session))
        return std::nullopt;
    return Account{*owner.user.User.Sid, session, elevation.TokenIsElevated != 0};
}

// Nobody while the session waits for a user.
std::optional<Account> userOf(DWORD session) {
    const auto user = common::util::findUser(common::wts::GetSessionDomainAndUserName(session));
    return user ? std::optional(Account{*user, session, false}) : std::nullopt;
}

bool isServed(const Account& peer, const Account& own) {
    const auto session = own.session == common::wts::servicesSession ? servedSession.load() : own.session;
    return userOf(session) == peer;
}

// All others run as the system, or as whoever has started them.
bool areWindows(ApplicationType kind) {
    return kind == ApplicationType::AttendedUi || kind == ApplicationType::UnattendedUi ||
           kind == ApplicationType::CustomerAttendedAppUi;
}

bool isProgramOf(ApplicationType kind, const std::filesystem::path& program) {
    const auto name = text::toWide(program.filename().string());
    const auto speakers = speakersFor(kind);
    return std::any_of(speakers.begin(), speakers.end(),
                       [&](ApplicationType speaker) { return name == GetExecutableName(speaker); });
}

bool isGuest(const std::filesystem::path& program) {
    const auto kind = guest.load();
    return kind != ApplicationType::None && isProgramOf(kind, program);
}

std::string findFault(const std::filesystem::path& program, const std::optional<Account>& peer,
                      ApplicationType kind) {
    if (!common::util::isOwnProgram(program)) return "it lies outside of this installation";
    if (kind != ApplicationType::None && !isProgramOf(kind, program))
        return std::string("it is not the program of ") + toString(kind);

    const auto own = accountOf(GetCurrentProcess());
    const bool isPermitted = own && peer &&
                             (peer->isTrusted || *peer == *own ||
                              ((kind == ApplicationType::None || areWindows(kind)) && isServed(*peer, *own)));
    if (!isPermitted && !isGuest(program) && !isGuest(common::util::getModulePath()))
        return "its user has no part in this session";
    // Last, since it reads both programs.
    if (!common::util::hasOwnSigner(program)) return "it has another signer";
    return {};
}

ScopedHandle openProcess(DWORD processId) {
    return ScopedHandle(OpenProcess(PROCESS_QUERY_LIMITED_INFORMATION, FALSE, processId));
}

} // namespace

FaultFinder lookAt(DWORD processId) {
    if (processId == GetCurrentProcessId()) return [](ApplicationType) { return std::string(); };
    // Its account can be asked for only while it runs. So the program that was asked for before is its own.
    const auto process = openProcess(processId);
    const auto program = common::wts::GetProcessImagePath(processId);
    return [program, account = accountOf(process.get())](ApplicationType kind) {
        return findFault(program, account, kind);
    };
}

std::string findFault(DWORD processId, ApplicationType kind) {
    return lookAt(processId)(kind);
}

namespace {

using Clock = std::chrono::steady_clock;
constexpr auto patience = std::chrono::milliseconds(100);

bool isElsewhere(const std::filesystem::path& program, ApplicationType kind) {
    return isProgramOf(kind, program) && !common::util::isOwnProgram(program);
}

bool isOurs(const std::filesystem::path& program) {
    // Many times the size of ours. Anybody can start a program of that name that takes an hour to read.
    constexpr std::uintmax_t mostBytes = 8 << 20;
    std::error_code error;
    return std::filesystem::file_size(program, error) <= mostBytes && common::util::hasOwnSigner(program);
}

bool isOfIdleAgent(const std::filesystem::path& program) {
    const auto folder = program.parent_path();
    std::error_code ignored;
    return std::filesystem::exists(folder / common::agentFile, ignored) &&
           !std::filesystem::exists(folder / common::sessionFile, ignored);
}

Paths findAnswering(const Paths& paths, const PathQuestion& question, Clock::duration limit) {
    // Whoever asks while another thread does would have no answer.
    static thread_local common::SlowQuestions<bool> questions;
    // Asked all at once: however many there are that can't be opened, they hide no other.
    std::map<std::filesystem::path, std::future<bool>> answers;
    for (const auto& path : paths) {
        answers.emplace(path, questions.ask(text::toWide(path.string()), false,
                                            [path, question] { return question(path); }));
    }
    const auto end = Clock::now() + limit;
    Paths found;
    for (auto& [path, answer] : answers) {
        if (answer.wait_until(end) == std::future_status::ready && answer.get()) found.insert(path);
    }
    return found;
}

} // namespace

bool isNeighbour(DWORD processId, ApplicationType kind) {
    const auto program = common::wts::GetProcessImagePath(processId);
    return isElsewhere(program, kind) && !findAnswering({program}, isOurs, patience).empty();
}

bool isTrusted(DWORD processId) {
    const auto account = accountOf(openProcess(processId).get());
    return account && account->isTrusted;
}

Paths findAnswering(const Paths& paths, const PathQuestion& question) {
    return findAnswering(paths, question, 10 * patience);
}

Paths findNeighbours() {
    DWORD session = common::wts::noSession;
    ProcessIdToSessionId(GetCurrentProcessId(), &session);
    Paths programs;
    for (const auto& process : common::wts::enumerateProcesses()) {
        // Among the services others have programs, too.
        if (process.SessionId != session &&
            (process.SessionId != common::wts::servicesSession || !isTrusted(process.ProcessId)))
            continue;
        const auto program = common::wts::GetProcessImagePath(process.ProcessId);
        const auto kinds = {ApplicationType::Attended, ApplicationType::AttendedUi,
                            ApplicationType::ProcessChecker};
        if (std::any_of(kinds.begin(), kinds.end(),
                        [&](const auto kind) { return isElsewhere(program, kind); }))
            programs.insert(program);
    }
    Paths folders;
    const auto isAtWork = [](const auto& program) { return isOurs(program) && !isOfIdleAgent(program); };
    for (const auto& program : findAnswering(programs, isAtWork)) folders.insert(program.parent_path());
    return folders;
}

PeerCheck checkFor(ApplicationType kind) {
    return [kind](DWORD processId) { return findFault(processId, kind); };
}

void setServedSession(DWORD sessionId) {
    servedSession = sessionId;
}

void admitGuest(ApplicationType kind) {
    guest = kind;
}

} // namespace helper
