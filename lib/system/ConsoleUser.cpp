#include "system/ConsoleUser.h"

#include <cstdlib>

#include "common/ScopedHandle.h"
#include "text/Text.h"
#include "windows.h"
#include "wtsapi32.h"

namespace common::util {

AsConsoleUser::AsConsoleUser(unsigned long session) : _session(session) {
    ScopedHandle token;
    if (WTSQueryUserToken(_session, token.receive())) {
        _isOther = true;
        // The thread would go on with the system's rights, and do what the user may not.
        if (!ImpersonateLoggedOnUser(token.get())) std::abort();
    } else {
        _isMissing = GetLastError() != ERROR_PRIVILEGE_NOT_HELD;
    }
}

AsConsoleUser::~AsConsoleUser() {
    if (_isOther) RevertToSelf();
}

std::string AsConsoleUser::name() const {
    return _isOther ? text::toUtf8(wts::GetSessionDomainAndUserName(_session)) : std::string();
}

} // namespace common::util
