#include "system/ClientProcess.h"

#include <atomic>
#include <optional>

#include "common/Folders.h"
#include "common/ScopedHandle.h"
#include "system/SessionProcesses.h"
#include "system/Sessions.h"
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
    // The system account or an administrator. They can control this process anyhow.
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

// Nothing while no user is signed in.
std::optional<Account> userOf(DWORD session) {
    const auto user = common::util::findUser(common::wts::GetSessionDomainAndUserName(session));
    return user ? std::optional(Account{*user, session, false}) : std::nullopt;
}

bool isServed(const Account& peer, const Account& own) {
    const auto session = own.session == common::wts::servicesSession ? servedSession.load() : own.session;
    return userOf(session) == peer;
}

// All other kinds run as the system account, or as the user who has started the client.
bool areWindows(ApplicationType kind) {
    return kind == ApplicationType::AttendedUi || kind == ApplicationType::UnattendedUi ||
           kind == ApplicationType::CustomerAttendedAppUi;
}

bool isGuest(const std::filesystem::path& program) {
    const auto kind = guest.load();
    return kind != ApplicationType::None &&
           text::toWide(program.filename().string()) == GetExecutableName(kind);
}

std::string findFault(const std::filesystem::path& program, const std::optional<Account>& peer,
                      ApplicationType kind) {
    const auto own = accountOf(GetCurrentProcess());
    const bool isPermitted = own && peer &&
                             (peer->isTrusted || *peer == *own ||
                              ((kind == ApplicationType::None || areWindows(kind)) && isServed(*peer, *own)));
    return isPermitted || isGuest(program) || isGuest(common::util::getModulePath())
               ? std::string()
               : "its user has no part in this session";
}

ScopedHandle openProcess(DWORD processId) {
    return ScopedHandle(OpenProcess(PROCESS_QUERY_LIMITED_INFORMATION, FALSE, processId));
}

} // namespace

FaultFinder lookAt(DWORD processId) {
    if (processId == GetCurrentProcessId()) return [](ApplicationType) { return std::string(); };
    const auto process = openProcess(processId);
    const auto program = common::wts::GetProcessImagePath(processId);
    return [program, account = accountOf(process.get())](ApplicationType kind) {
        return findFault(program, account, kind);
    };
}

std::string findFault(DWORD processId, ApplicationType kind) {
    return lookAt(processId)(kind);
}

bool isTrusted(DWORD processId) {
    const auto account = accountOf(openProcess(processId).get());
    return account && account->isTrusted;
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
