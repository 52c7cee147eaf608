#include "screen/input/Privileges.h"

#include <array>
#include <cstddef>
#include <vector>

#include "common/ScopedHandle.h"
#include "screen/runtime/Log.h"
#include "screen/runtime/Results.h"
#include "text/Text.h"

namespace {

constexpr char tag[] = "TISrv", facility[] = "TISrvImpl";
constexpr std::array wanted{L"SeSecurityPrivilege", L"SeBackupPrivilege", L"SeDebugPrivilege"};

void logFailure(const char* call) {
    QDMLog(QDMLogLevel::Error, tag, facility,
           "CQDMTerminalInputServerImpl::AdjustPrivileges/ %s failed, error: %s", call,
           QDMGetLastErrorText().c_str());
}

// A TOKEN_PRIVILEGES with room for several privileges.
class Privileges {
public:
    explicit Privileges(std::size_t count)
        : _memory((offsetof(TOKEN_PRIVILEGES, Privileges) + count * sizeof(LUID_AND_ATTRIBUTES)) /
                      sizeof(DWORD) +
                  1) {}

    TOKEN_PRIVILEGES* get() { return reinterpret_cast<TOKEN_PRIVILEGES*>(_memory.data()); }
    LUID_AND_ATTRIBUTES* begin() { return get()->Privileges; }
    LUID_AND_ATTRIBUTES* end() { return begin() + get()->PrivilegeCount; }
    DWORD size() const { return static_cast<DWORD>(_memory.size() * sizeof(DWORD)); }

private:
    std::vector<DWORD> _memory;
};

void logPrivileges(HANDLE token) {
    constexpr std::size_t most = 100;
    Privileges held(most);
    DWORD size = 0;
    if (!GetTokenInformation(token, TokenPrivileges, held.get(), held.size(), &size))
        return logFailure("GetTokenInformation");
    unsigned number = 0;
    for (const auto& [luid, attributes] : held) {
        wchar_t name[64];
        DWORD length = std::size(name);
        if (!LookupPrivilegeNameW(nullptr, &luid, name, &length)) continue;
        QDMLog(QDMLogLevel::Debug, tag, facility, "/ Privilege[%.3u]: attrs: %x | %s", number++, attributes,
               text::toUtf8(name).c_str());
    }
}

} // namespace

void AdjustPrivileges() {
    common::ScopedHandle token;
    if (!OpenProcessToken(GetCurrentProcess(), TOKEN_ADJUST_PRIVILEGES | TOKEN_QUERY, token.receive()))
        return logFailure("OpenProcessToken");
    logPrivileges(token.get());

    Privileges privileges(wanted.size());
    for (const auto* const name : wanted) {
        auto& [luid, attributes] = *privileges.end();
        attributes = SE_PRIVILEGE_ENABLED;
        if (LookupPrivilegeValueW(nullptr, name, &luid)) {
            ++privileges.get()->PrivilegeCount;
        } else {
            logFailure("LookupPrivilegeValueW");
        }
    }
    // The call also succeeds when the account has none of the privileges.
    if (!AdjustTokenPrivileges(token.get(), FALSE, privileges.get(), privileges.size(), nullptr, nullptr) ||
        GetLastError() != ERROR_SUCCESS) {
        logFailure("AdjustTokenPrivileges");
    }
}
