#pragma once

#include <string>
#include <vector>

#include "windows.h"

// Windows sessions: which one the client belongs to, and who is signed in there.
namespace common::wts {

// No session, or in a request any session.
constexpr DWORD noSession = 0xFFFFFFFF;

// Whether somebody uses the session from another computer.
bool IsRdpSession(DWORD sessionId);
// Also while their connection is cut, or others use the console.
bool IsSignedIn(const std::wstring& userName);

std::wstring GetSessionUserName(DWORD sessionId);
// domain\user
std::wstring GetSessionDomainAndUserName(DWORD sessionId);

// Of whom this process serves: its own one, or for a service that at the screen.
DWORD GetServedSession();
// domain\user of whom this process serves; empty while nobody is signed in.
std::wstring GetServedUserName();

// The session that the client was started in. At the console it is whichever is in use there. A remote
// one counts only while it is still the same user's, who may also have come back in another one.
DWORD FindStartingSession(const std::wstring& userName, DWORD sessionId, bool console);

} // namespace common::wts
