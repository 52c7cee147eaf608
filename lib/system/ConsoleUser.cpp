#include "system/ConsoleUser.h"

#include "common/ScopedHandle.h"
#include "system/Sessions.h"
#include "windows.h"
#include "wtsapi32.h"

namespace common::util {

AsConsoleUser::AsConsoleUser() {
    ScopedHandle token;
    if (WTSQueryUserToken(wts::GetServedSession(), token.receive())) {
        _isOther = ImpersonateLoggedOnUser(token.get());
    } else {
        _isMissing = GetLastError() != ERROR_PRIVILEGE_NOT_HELD;
    }
}

AsConsoleUser::~AsConsoleUser() {
    if (_isOther) RevertToSelf();
}

} // namespace common::util
