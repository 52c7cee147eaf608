#pragma once

#include <string>
#include <vector>

#include "windows.h"

// Tells which Windows session the client belongs to, and which users are signed in.
namespace common::wts {

// No session. In a question: any session.
constexpr DWORD noSession = 0xFFFFFFFF;

// Whether the session is used from another computer.
bool IsRdpSession(DWORD sessionId);
// Also true while the user's remote desktop is disconnected, or another user has the console.
bool IsSignedIn(const std::wstring& userName);

std::wstring GetSessionUserName(DWORD sessionId);
// domain\user
std::wstring GetSessionDomainAndUserName(DWORD sessionId);

// The session of the user whom this process serves. For a service, that is the one at the computer's screen.
DWORD GetServedSession();
// The user whom this process serves, domain\user. Empty while no user is signed in.
std::wstring GetServedUserName();

// Finds the session that the client serves. For a client that was started at the console, it is the session
// at the console. Otherwise it is a remote session of the same user, which may be another one by now.
DWORD FindStartingSession(const std::wstring& userName, DWORD sessionId, bool console);

} // namespace common::wts
