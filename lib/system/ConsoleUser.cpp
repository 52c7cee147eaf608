#include "system/ConsoleUser.h"

#include "common/ScopedHandle.h"
#include "windows.h"
#include "wtsapi32.h"

namespace common::util {

AsConsoleUser::AsConsoleUser() {
    ScopedHandle token;
    _isOther = WTSQueryUserToken(WTSGetActiveConsoleSessionId(), token.receive()) &&
               ImpersonateLoggedOnUser(token.get());
}

AsConsoleUser::~AsConsoleUser() {
    if (_isOther) RevertToSelf();
}

} // namespace common::util
