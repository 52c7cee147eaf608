#pragma once

#include <cstddef>

#include "winuser.h"

// Window messages to other processes of the simulated machine. A process listens from its first window on.
//
// Messages reach each process in the order in which one caller posts them. A process that hangs costs the
// caller no more than a fifth of a second, and loses what it has no room for. WM_WTSSESSION_CHANGE reaches
// the windows that asked for it with WTSRegisterSessionNotification, every other message all windows.
namespace platform {

// To the windows of a session. WM_WTSSESSION_CHANGE, whose second parameter is the session it happened to,
// also reaches those that listen to all sessions. Returns the number of processes that got the message.
std::size_t postToSession(DWORD session, UINT message, WPARAM wParam, LPARAM lParam);

// To a thread that pumps messages, of a process that listens. False when there is none.
bool postToThread(DWORD thread, UINT message, WPARAM wParam, LPARAM lParam);

// To the windows of a process. False when it has none.
bool postToProcess(DWORD process, UINT message, WPARAM wParam, LPARAM lParam);

} // namespace platform
