#include "wtsapi32.h"

#include <ctime>

#include "platform/state/Database.h"
#include "platform/state/Sessions.h"
#include "platform/system/CallerMemory.h"
#include "platform/system/Errors.h"
#include "platform/system/Identity.h"
#include "winbase.h"

namespace {

using namespace platform;

// Copies a value into a block of its own, for texts, states and protocols.
DWORD handOut(const void* value, std::size_t size, LPWSTR* result, DWORD* bytes) {
    void* const block = std::malloc(size);
    if (!block) return ERROR_NOT_ENOUGH_MEMORY;
    *result = static_cast<LPWSTR>(std::memcpy(block, value, size));
    *bytes = static_cast<DWORD>(size);
    return ERROR_SUCCESS;
}

DWORD handOut(const std::wstring& text, LPWSTR* result, DWORD* bytes) {
    return handOut(text.c_str(), (text.size() + 1) * sizeof(WCHAR), result, bytes);
}

} // namespace

BOOL WTSEnumerateSessionsW(HANDLE, DWORD, DWORD, WTS_SESSION_INFOW** result, DWORD* count) {
    return succeeded(database::errorCodeOf([&]() -> DWORD {
        std::vector<std::pair<WTS_SESSION_INFOW, std::wstring>> records;
        for (const auto& session : sessions()) {
            records.push_back({{session.id, nullptr, session.state}, session.station});
        }
        *result = packForCaller(records, &WTS_SESSION_INFOW::pWinStationName);
        *count = *result ? static_cast<DWORD>(records.size()) : 0;
        return *result ? ERROR_SUCCESS : ERROR_NOT_ENOUGH_MEMORY;
    }));
}

BOOL WTSQuerySessionInformationW(HANDLE, DWORD id, WTS_INFO_CLASS what, LPWSTR* value, DWORD* bytes) {
    return succeeded(database::errorCodeOf([&]() -> DWORD {
        const auto session = findSession(id == WTS_CURRENT_SESSION ? processIdentity().session : id);
        if (!session) return ERROR_FILE_NOT_FOUND;
        switch (what) {
            case WTSUserName:
                return handOut(session->user ? session->user->name : L"", value, bytes);
            case WTSDomainName:
                return handOut(session->user ? session->user->domain : L"", value, bytes);
            case WTSWinStationName:
                return handOut(session->station, value, bytes);
            case WTSConnectState:
                return handOut(&session->state, sizeof(session->state), value, bytes);
            case WTSClientProtocolType: {
                const WORD protocol = session->remote ? 2 : 0;
                return handOut(&protocol, sizeof(protocol), value, bytes);
            }
            case WTSSessionInfoEx: {
                const LONG flags = session->locked ? WTS_SESSIONSTATE_LOCK : WTS_SESSIONSTATE_UNLOCK;
                // Remote sessions have no mouse or keyboard here.
                constexpr std::int64_t unitsPerSecond = 10'000'000;
                const WTSINFOEXW info{1,
                                      {{session->id,
                                        session->state,
                                        flags,
                                        {session->began * unitsPerSecond},
                                        {std::time(nullptr) * unitsPerSecond}}}};
                return handOut(&info, sizeof(info), value, bytes);
            }
        }
        return ERROR_INVALID_PARAMETER;
    }));
}

void WTSFreeMemory(void* memory) {
    std::free(memory);
}

DWORD WTSGetActiveConsoleSessionId() {
    DWORD id = WTS_CURRENT_SESSION;
    SetLastError(database::errorCodeOf([&] {
        if (const auto session = consoleSession()) id = session->id;
        return ERROR_SUCCESS;
    }));
    return id;
}

BOOL WTSQueryUserToken(ULONG id, HANDLE* token) {
    return succeeded(database::errorCodeOf([&]() -> DWORD {
        if (threadIdentity().sid != systemAccount().sid) return ERROR_PRIVILEGE_NOT_HELD;
        const auto session = findSession(id);
        if (!session) return ERROR_FILE_NOT_FOUND;
        if (!session->user) return ERROR_NO_TOKEN;
        *token = openToken({session->user->sid, id, false});
        return ERROR_SUCCESS;
    }));
}
