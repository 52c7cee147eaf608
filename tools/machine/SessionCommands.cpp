/*
 * Carries out the commands on sessions and on the whole machine. The table at the end ties command
 * names to handlers; a handler picks its session or account from the first argument where it needs
 * one, calls the platform and prints the outcome. A handler that cannot do its work throws
 * Refusal, so its success message appears only after the platform call has worked. No state is
 * kept here: sessions and accounts are looked up anew for each command.
 */
#include <cstdio>

#include "Command.h"
#include "Table.h"
#include "platform/machine/Restart.h"
#include "platform/machine/SessionChanges.h"
#include "platform/state/Settings.h"
#include "text/Number.h"
#include "text/Text.h"

namespace {

using namespace platform;

// Without an argument, the session at the console is meant. Text that gives no number and a number
// without a session end in the same refusal. The check of id asks whether there is a number, so 0
// is looked up like the others.
Session chosenSession(const Arguments& arguments) {
    if (arguments.empty()) {
        if (const auto console = consoleSession()) return *console;
        throw Refusal("no session is at the console");
    }
    const auto& text = arguments.front();
    const auto id = text::toNumber<DWORD>(text);
    const auto session = id ? findSession(*id) : std::nullopt;
    if (!session) throw Refusal("there is no session " + text);
    return *session;
}

// Runs a change of a session, and prints whether it was possible.
void change(const Arguments& arguments, bool (*make)(DWORD), const char* done, const char* refused) {
    const auto session = chosenSession(arguments);
    // Both texts are the second half of a sentence. For session 2, "is not locked" becomes
    // "session 2 is not locked", so a new caller must pass words that fit after the number.
    if (!make(session.id)) throw Refusal("session " + std::to_string(session.id) + " " + refused);
    std::printf("Session %u %s.\n", session.id, done);
}

void lock(const Arguments& arguments) {
    change(arguments, lockSession, "is locked", "is locked already, or nobody is signed in");
}

void unlock(const Arguments& arguments) {
    change(arguments, unlockSession, "is unlocked", "is not locked");
}

void signOut(const Arguments& arguments) {
    // The qualifier is needed: plain signOut would name this handler, which hides the platform's
    // function and has the wrong type for change.
    change(arguments, platform::signOut, "has ended", "has no user");
}

// Falls back to the "user" setting when no name is given. The system account is refused as if it
// did not exist, and it is recognised by its SID, so the spelling of the name does not matter.
Account chosenUser(const Arguments& arguments) {
    const auto name = arguments.empty() ? setting("user") : arguments.front();
    const auto account = findAccount(L"", text::toWide(name));
    if (!account || account->sid == systemAccount().sid) throw Refusal("there is no user " + name);
    return *account;
}

void signIn(const Arguments& arguments, bool remote) {
    const auto account = chosenUser(arguments);
    // The result is empty when nobody could be signed in, so it is tested before the session
    // number is read from it.
    const auto session = platform::signIn(account, remote);
    if (!session) throw Refusal("somebody is signed in at the console; see: machine sign-out");
    std::printf("%s is signed in, in session %u.\n", text::toUtf8(account.name).c_str(), *session);
}

void switchUser(const Arguments& arguments) {
    const auto account = chosenUser(arguments);
    const auto session = platform::switchUser(account);
    const auto name = text::toUtf8(account.name);
    if (!session) throw Refusal(name + " is at the console already");
    std::printf("%s is at the console, in session %u.\n", name.c_str(), *session);
}

void signInAtConsole(const Arguments& arguments) {
    signIn(arguments, false);
}

void signInRemotely(const Arguments& arguments) {
    signIn(arguments, true);
}

void endSession(const Arguments&) {
    // Only announces the end to each session. Nothing here signs a user out or stops the machine.
    for (const auto& session : sessions()) announceEnd(session.id, 0);
    std::puts("Every program was told that its session ends for a shutdown. The machine stays on.");
}

void restart(const Arguments&) {
    if (!restartMachine()) throw Refusal("the machine is going down already");
    std::puts("The machine has restarted.");
}

void shutDown(const Arguments&) {
    if (!shutDownMachine()) throw Refusal("the machine is going down already");
    std::puts("The machine is off. \"machine restart\" starts it again.");
}

// The order of the tests matters: a locked session can have a user too, and would be called active
// if the user were tested first. Without a user, session 0 has no screen and the others show the
// logon screen.
std::string describe(const Session& session) {
    if (session.locked) return "locked";
    if (session.user) return "active";
    return session.id == 0 ? "no screen" : "logon screen";
}

void list(const Arguments&) {
    std::vector<std::vector<std::string>> rows{{"SESSION", "STATION", "USER", "STATE"}};
    for (const auto& session : sessions()) {
        // A session without a user gets a dash, so that its row keeps four cells. User Ann of
        // domain PC is shown as PC\Ann.
        const auto user = session.user ? session.user->domain + L"\\" + session.user->name : L"-";
        rows.push_back({std::to_string(session.id), text::toUtf8(session.station), text::toUtf8(user),
                        describe(session)});
    }
    printTable(rows);
}

} // namespace

const std::vector<Command> sessionCommands = {
    {"sessions", "", "who is signed in, and where", list},
    {"lock", "[SESSION]", "lock the screen", lock},
    {"unlock", "[SESSION]", "and unlock it", unlock},
    {"sign-in", "[USER]", "sign a user in at the console", signInAtConsole},
    {"connect", "[USER]", "sign a user in from a remote desktop", signInRemotely},
    {"switch-user", "[USER]", "give the console to another user; the first one stays signed in", switchUser},
    {"sign-out", "[SESSION]", "end a session and the client's programs in it", signOut},
    {"restart", "", "end everything in order, and start the machine again", restart},
    {"shut-down", "", "end everything in order", shutDown},
    {"end-session", "", "tell every program what a shutdown tells it", endSession},
};
