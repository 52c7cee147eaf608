#pragma once

namespace platform {

// Starts to hear the machine and SIGTERM for this process with its first window, and stops with its last one.
// To be called after windows came or went, without the desktop's lock.
void listenWhileThereAreWindows();

// A window was closed, so the process is on its orderly way out: without windows, SIGTERM no longer cuts that
// short.
void noteClose();

} // namespace platform
