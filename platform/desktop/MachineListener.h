#pragma once

namespace platform {

// Starts to listen to the machine and to SIGTERM with the process's first window, and stops with its last
// one. Call this after windows were opened or closed, without the desktop's lock.
void listenWhileThereAreWindows();

// Tells the listener that a window was closed, so the process is ending normally. SIGTERM then no longer
// kills it when it has no windows.
void noteClose();

} // namespace platform
