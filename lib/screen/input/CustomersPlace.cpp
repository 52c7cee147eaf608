#include "screen/input/CustomersPlace.h"

#include <algorithm>
#include <iterator>

#include "common/Folders.h"
#include "screen/display/Window.h"
#include "system/ClientProcess.h"
#include "system/SessionProcesses.h"
#include "winuser.h"

namespace customersplace {
namespace {

bool isOurs(HWND window) {
    DWORD process = 0;
    if (!window || !GetWindowThreadProcessId(window, &process)) return false;
    // The windows of this process only show what the technician paints.
    if (process == GetCurrentProcessId()) return false;
    using helper::ApplicationType;
    constexpr ApplicationType kinds[] = {ApplicationType::AttendedUi, ApplicationType::UnattendedUi,
                                         ApplicationType::CustomerAttendedAppUi};
    return common::util::isOwnProgram(common::wts::GetProcessImagePath(process)) ||
           std::any_of(std::begin(kinds), std::end(kinds),
                       [process](auto kind) { return helper::isNeighbour(process, kind); });
}

} // namespace

bool isMetBy(const QDMMouseInput& step) {
    // The wheel turns wherever the pointer is.
    return step.flags & MOUSEEVENTF_ABSOLUTE ? isOurs(WindowFromPoint({step.x, step.y})) : hasPointer();
}

bool hasPointer() {
    POINT place{};
    return GetCursorPos(&place) && isOurs(WindowFromPoint(place));
}

bool isInFront() {
    return isOurs(GetForegroundWindow());
}

bool isTrayInUse(const CQDMTerminalInputHookHelper& hand) {
    // Who looks up a password would go on typing it in another window, which the technician sees.
    constexpr std::uint64_t searchMs = 60'000;
    using helper::ApplicationType;
    if (GetTickCount64() - hand.GetLastLocalTick() > searchMs) return false;
    const HWND window = GetForegroundWindow();
    DWORD process = 0;
    if (!isOurs(window) || !GetWindowThreadProcessId(window, &process)) return false;
    const auto program = common::wts::GetProcessImagePath(process).filename();
    return program == helper::GetExecutableName(ApplicationType::UnattendedUi) ||
           program == helper::GetExecutableName(ApplicationType::CustomerAttendedAppUi);
}

bool isCoveredBy(const RECT& painting) {
    const auto windows = QDMGetDesktopWindows();
    return std::any_of(windows.begin(), windows.end(), [&](const auto& window) {
        WINDOWINFO its{sizeof(WINDOWINFO), {}, 0};
        return GetWindowInfo(window.GetHandle(), &its) && (its.dwStyle & WS_CAPTION) &&
               its.rcWindow.left < painting.right && painting.left < its.rcWindow.right &&
               its.rcWindow.top < painting.bottom && painting.top < its.rcWindow.bottom &&
               isOurs(window.GetHandle());
    });
}

} // namespace customersplace
