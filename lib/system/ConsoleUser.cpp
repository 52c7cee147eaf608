#include "system/ConsoleUser.h"

#include <cstdlib>

#include "common/ScopedHandle.h"
#include "system/Sessions.h"
#include "windows.h"
#include "wtsapi32.h"

namespace common::util {

AsConsoleUser::AsConsoleUser() {
    ScopedHandle token;
    if (WTSQueryUserToken(wts::GetServedSession(), token.receive())) {
        _isOther = true;
        // Going on would do with the system's rights what this user may not.
        if (!ImpersonateLoggedOnUser(token.get())) std::abort();
    } else {
        _isMissing = GetLastError() != ERROR_PRIVILEGE_NOT_HELD;
    }
}

AsConsoleUser::~AsConsoleUser() {
    if (_isOther) RevertToSelf();
}

} // namespace common::util
