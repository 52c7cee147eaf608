#pragma once

#include <cstddef>

#include "winuser.h"

// Sends window messages to other processes of the simulated machine. A process receives them from its first
// window on.
//
// Messages of one caller arrive in their order. A process that hangs delays the caller by at most a fifth of
// a second, and loses messages when its queue is full. WM_WTSSESSION_CHANGE goes only to windows that have
// called WTSRegisterSessionNotification. Every other message goes to all windows.
namespace platform {

// Sends to the windows of a session. WM_WTSSESSION_CHANGE has the session in its second parameter, and also
// reaches windows that listen to all sessions. Returns the number of processes that got the message.
std::size_t postToSession(DWORD session, UINT message, WPARAM wParam, LPARAM lParam);

// Sends to a thread with a message loop in another process. Returns false when there is none.
bool postToThread(DWORD thread, UINT message, WPARAM wParam, LPARAM lParam);

// Sends to the windows of a process. Returns false when it has none.
bool postToProcess(DWORD process, UINT message, WPARAM wParam, LPARAM lParam);

} // namespace platform
