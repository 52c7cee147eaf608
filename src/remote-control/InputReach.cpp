#include "remote-control/InputReach.h"

#include "common/ScopedHandle.h"
#include "wingdi.h"

namespace rc {

bool isForegroundOutOfReach() {
    const HWND window = GetForegroundWindow();
    DWORD processId = 0;
    if (!window || !GetWindowThreadProcessId(window, &processId)) return false;
    const common::ScopedHandle process(
        OpenProcess(PROCESS_QUERY_INFORMATION | PROCESS_VM_READ, FALSE, processId));
    common::ScopedHandle token;
    return !process.isValid() || !OpenProcessToken(process.get(), TOKEN_QUERY, token.receive());
}

} // namespace rc
