#pragma once

#include "platform/state/Sessions.h"

namespace platform {

// What the user of a session does. Every process of the machine is told. False when it can't be done as
// things are, such as unlocking what is not locked.
bool lockSession(DWORD id);
bool unlockSession(DWORD id);
// Ends the session with the client's programs in it. The console then gets a new one with the logon screen.
bool signOut(DWORD id);
// Returns the session: the console's when its logon screen waits, or a new remote one. Who has given the
// console to another user gets back what they have left there.
std::optional<DWORD> signIn(const Account& account, bool remote);
// Gives the console to another user, whose session it returns. Whoever had it stays signed in, without a
// screen. Nothing when this user has it already.
std::optional<DWORD> switchUser(const Account& account);

// Tells the programs of a session that it ends. The reason is 0 for a shutdown, or one of the ENDSESSION_
// flags.
void announceEnd(DWORD session, DWORD reason);
// And waits for the client's own; who takes too long is ended.
void endPrograms(DWORD session, DWORD reason);

} // namespace platform
