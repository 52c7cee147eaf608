#include "platform/state/Sessions.h"

#include "platform/state/Database.h"
#include "platform/state/Settings.h"
#include "text/Text.h"

namespace platform {
namespace {

using namespace std::chrono_literals;

constexpr auto columns =
    "SELECT id, station, session.account, state, locked, remote, began, domain, name, administrator"
    " FROM session LEFT JOIN account ON account.sid = session.account ";

Session readSession(const database::Rows& rows) {
    const auto [id, station, sid, state, locked, remote, began, domain, name, administrator] =
        rows.values<DWORD, std::wstring, std::optional<std::wstring>, WTS_CONNECTSTATE_CLASS, bool, bool,
                    std::int64_t, std::wstring, std::wstring, bool>();
    std::optional<Account> user;
    if (sid) user = Account{*sid, domain, name, administrator};
    return {id, station, user, state, locked, remote, began};
}

std::optional<Session> first(database::Rows rows) {
    return rows.next() ? std::optional(readSession(rows)) : std::nullopt;
}

} // namespace

std::vector<Session> sessions() {
    std::vector<Session> sessions;
    auto rows = database::query(std::string(columns) + "ORDER BY id");
    while (rows.next()) sessions.push_back(readSession(rows));
    return sessions;
}

std::optional<Session> findSession(DWORD id) {
    return first(database::query(std::string(columns) + "WHERE id = ?", id));
}

std::optional<Session> consoleSession() {
    return first(database::query(std::string(columns) + "WHERE station = ?", L"Console"));
}

DWORD addSession(std::wstring_view station, const std::optional<Account>& user, bool remote) {
    return static_cast<DWORD>(database::insert(
        "INSERT INTO session (station, account, state, locked, remote, began) VALUES (?, ?, ?, 0, ?, "
        "unixepoch())",
        station, user ? std::optional(user->sid) : std::nullopt, user ? WTSActive : WTSConnected, remote));
}

void resetSessions() {
    database::Transaction transaction;
    database::run("DELETE FROM session");
    database::run("DELETE FROM sqlite_sequence WHERE name = 'session'");
    database::run("INSERT INTO session (id, station, state, locked, remote) VALUES (0, 'Services', ?, 0, 0)",
                  WTSDisconnected);
    const bool signIn = setting("sign-in-at-start") == "yes";
    addSession(L"Console", signIn ? findAccount(L"", text::toWide(setting("user"))) : std::nullopt, false);
    transaction.commit();
}

std::optional<std::chrono::milliseconds> sinceCtrlAltDel() {
    auto rows = database::query("SELECT max(time) FROM journal WHERE text = ?", ctrlAltDel);
    const auto pressed = rows.next() ? rows.get<std::optional<std::int64_t>>(0) : std::nullopt;
    if (!pressed) return std::nullopt;
    return std::chrono::duration_cast<std::chrono::milliseconds>(
               std::chrono::system_clock::now().time_since_epoch()) -
           std::chrono::milliseconds(*pressed);
}

std::vector<ShellProcess> shellProcesses() {
    const bool isPageOpen = sinceCtrlAltDel().value_or(10s) < 10s;
    std::vector<ShellProcess> processes;
    for (const auto& session : sessions()) {
        if (session.id == 0) continue;
        const auto add = [&](DWORD number, const wchar_t* name, const Account& user) {
            processes.push_back({firstShellProcess + session.id * 4 + number, session.id, name, user});
        };
        add(0, L"winlogon.exe", systemAccount());
        if (session.user) add(1, L"explorer.exe", *session.user);
        if (session.locked || !session.user || isPageOpen) add(2, L"LogonUI.exe", systemAccount());
    }
    return processes;
}

std::optional<ShellProcess> findShellProcess(DWORD id) {
    if (id < firstShellProcess) return std::nullopt;
    for (auto& process : shellProcesses()) {
        if (process.id == id) return std::move(process);
    }
    return std::nullopt;
}

} // namespace platform
