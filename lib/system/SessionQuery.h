#pragma once

#include <cstring>
#include <memory>
#include <optional>
#include <string>

#include "wtsapi32.h"

// Owns memory from the session functions.
namespace common::wts {

struct FreeMemory {
    void operator()(void* memory) const { WTSFreeMemory(memory); }
};

// The records of a list. isValid() is false when Windows did not return it.
template <typename Record>
class RecordList {
public:
    template <typename Enumerate>
    explicit RecordList(Enumerate enumerate) {
        Record* records = nullptr;
        _isValid = enumerate(WTS_CURRENT_SERVER_HANDLE, 0, 1, &records, &_count);
        _records.reset(records);
    }

    bool isValid() const { return _isValid; }
    const Record* begin() const { return _records.get(); }
    const Record* end() const { return _records.get() + (_isValid ? _count : 0); }

private:
    std::unique_ptr<Record, FreeMemory> _records;
    DWORD _count = 0;
    bool _isValid = false;
};

inline RecordList<WTS_SESSION_INFOW> enumerateSessions() {
    return RecordList<WTS_SESSION_INFOW>(WTSEnumerateSessionsW);
}
inline RecordList<WTS_PROCESS_INFOW> enumerateProcesses() {
    return RecordList<WTS_PROCESS_INFOW>(WTSEnumerateProcessesW);
}

template <typename T>
std::optional<T> querySession(DWORD sessionId, WTS_INFO_CLASS what) {
    LPWSTR buffer = nullptr;
    DWORD size = 0;
    if (!WTSQuerySessionInformationW(WTS_CURRENT_SERVER_HANDLE, sessionId, what, &buffer, &size))
        return std::nullopt;
    const std::unique_ptr<wchar_t, FreeMemory> owner(buffer);
    if constexpr (std::is_same_v<T, std::wstring>) {
        return std::wstring(buffer);
    } else {
        if (size < sizeof(T)) return std::nullopt;
        T value;
        std::memcpy(&value, buffer, sizeof(value));
        return value;
    }
}

constexpr WORD remoteDesktopProtocol = 2;

} // namespace common::wts
