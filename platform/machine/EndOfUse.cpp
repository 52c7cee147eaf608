// Functions with which programs end a session or shut the computer down.

#include <memory>

#include "platform/machine/SessionChanges.h"
#include "platform/state/Database.h"
#include "platform/state/Settings.h"
#include "platform/system/Errors.h"
#include "platform/system/Journal.h"
#include "platform/system/Launch.h"
#include "platform/system/Shutdown.h"
#include "platform/system/SystemPrograms.h"
#include "winreg.h"
#include "winuser.h"

namespace {

using namespace platform;

// Runs as a separate process, since the client's own processes end with the session.
DWORD startSystemEnd(std::vector<std::wstring> arguments) {
    // A second request is refused while the first is still being carried out.
    if (Shutdown::isUnderWay()) return ERROR_SHUTDOWN_IN_PROGRESS;
    // The program's own name comes first, as usual in an argument list. After it, a logoff passes
    // the session's number and a restart passes nothing.
    arguments.insert(arguments.begin(), L"wininit.exe");
    Launch what{std::move(arguments), systemIdentity()};
    what.program = systemPrograms() / "wininit.exe";
    what.isDetached = true;
    std::shared_ptr<HostProcess> process;
    return launch(what, process);
}

} // namespace

BOOL InitiateSystemShutdownExW(LPWSTR, LPWSTR, DWORD, BOOL, BOOL isRestart, DWORD) {
    return succeeded(database::errorCodeOf([&]() -> DWORD {
        // Only restarts are offered. A plain shutdown is refused before the caller's rights
        // matter.
        if (!isRestart) return ERROR_NOT_SUPPORTED;
        if (!threadIdentity().mayShutDown()) return ERROR_ACCESS_DENIED;
        // With any other value of the setting, the restart is only noted in the journal, and the
        // program still gets a success.
        if (setting("restarts") == "played") return startSystemEnd({});
        journal("A program restarts the computer.");
        return ERROR_SUCCESS;
    }));
}

BOOL LockWorkStation() {
    return succeeded(database::errorCodeOf(
        [] { return lockSession(processIdentity().session) ? ERROR_SUCCESS : ERROR_INVALID_FUNCTION; }));
}

BOOL ExitWindowsEx(UINT flags, DWORD) {
    return succeeded(database::errorCodeOf([&]() -> DWORD {
        // The flags must be exactly this value, so a logoff combined with another flag is refused
        // as well.
        if (flags != EWX_LOGOFF) return ERROR_NOT_SUPPORTED;
        // The session is that of the process, even if the thread acts for someone else. Without a
        // user there is nobody to log off.
        const auto session = findSession(processIdentity().session);
        return session && session->user ? startSystemEnd({std::to_wstring(session->id)})
                                        : ERROR_NO_SUCH_LOGON_SESSION;
    }));
}
