#pragma once

#include "platform/state/Sessions.h"

namespace platform {

// Changes a session as its user would. All processes of the machine are told. Returns false when the change
// is not possible, for example when an unlocked session is unlocked.
bool lockSession(DWORD id);
bool unlockSession(DWORD id);
// Ends the session and the client's programs in it. The console gets a new session with the logon screen.
bool signOut(DWORD id);
// Signs a user in and returns the session: that of the console while its logon screen is visible, or a new
// remote one. A user who had left the console to another user gets the old session back.
std::optional<DWORD> signIn(const Account& account, bool remote);
// Gives the console to another user and returns their session. The former user stays signed in without a
// screen. Returns nothing when the user already has the console.
std::optional<DWORD> switchUser(const Account& account);

// Tells the programs of a session that it ends. The reason is 0 for a shutdown, or one of the ENDSESSION_
// flags.
void announceEnd(DWORD session, DWORD reason);
// Also waits for the client's programs, and ends those that take too long.
void endPrograms(DWORD session, DWORD reason);

} // namespace platform
