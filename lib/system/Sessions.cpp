#include "system/Sessions.h"

#include <algorithm>

#include "system/SessionProcesses.h"
#include "system/SessionQuery.h"
#include "system/Users.h"
#include "text/IgnoreCase.h"
#include "text/Text.h"

namespace common::wts {

bool IsRdpSession(DWORD sessionId) {
    const auto state = querySession<WTS_CONNECTSTATE_CLASS>(sessionId, WTSConnectState);
    const auto protocol = querySession<WORD>(sessionId, WTSClientProtocolType);
    const auto station = querySession<std::wstring>(sessionId, WTSWinStationName);
    if (!state || !protocol || !station) return false;
    return !equalsIgnoringCase(text::toUtf8(*station), "Console") &&
           (*state == WTSActive || *state == WTSConnected) && *protocol == remoteDesktopProtocol;
}

bool IsSignedIn(const std::wstring& userName) {
    const auto sessions = enumerateSessions();
    return std::any_of(sessions.begin(), sessions.end(), [&](const WTS_SESSION_INFOW& session) {
        return GetSessionDomainAndUserName(session.SessionId) == userName;
    });
}

std::wstring GetSessionUserName(DWORD sessionId) {
    return querySession<std::wstring>(sessionId, WTSUserName).value_or(std::wstring());
}

std::wstring GetSessionDomainAndUserName(DWORD sessionId) {
    const auto domain = querySession<std::wstring>(sessionId, WTSDomainName).value_or(std::wstring());
    return (domain.empty() ? domain : domain + L'\\') + GetSessionUserName(sessionId);
}

DWORD GetServedSession() {
    DWORD session = servicesSession;
    ProcessIdToSessionId(GetCurrentProcessId(), &session);
    return session == servicesSession ? WTSGetActiveConsoleSessionId() : session;
}

std::wstring GetServedUserName() {
    return GetSessionDomainAndUserName(GetServedSession());
}

DWORD FindStartingSession(const std::wstring& userName, DWORD sessionId, bool console) {
    const auto sessions = enumerateSessions();
    if (!sessions.isValid()) return noSession;
    if (!console) {
        const auto isTheirs = [&](DWORD id) {
            return IsRdpSession(id) && GetSessionDomainAndUserName(id) == userName;
        };
        if (isTheirs(sessionId)) return sessionId;
        for (const auto& session : sessions) {
            if (isTheirs(session.SessionId)) return session.SessionId;
        }
        return noSession;
    }

    for (const auto state : {WTSActive, WTSConnected, WTSConnectQuery}) {
        for (const auto& session : sessions) {
            if (session.State == state && !IsRdpSession(session.SessionId)) return session.SessionId;
        }
    }
    return noSession;
}

} // namespace common::wts
