#pragma once

// Restarts the simulated machine. The host is not affected.
namespace platform {

// Ends all sessions, Windows services and programs of the client, does what was delayed until the restart,
// and starts the machine again. Returns false when the machine is already shutting down.
bool restartMachine();
// Shuts the machine down. Nothing runs until the next restart.
bool shutDownMachine();

// Kills the Windows services and their supervisors. Only for use during a shutdown.
void killServices();

} // namespace platform
