#pragma once

// What a restart does to a machine. The host runs on.
namespace platform {

// Ends the sessions and the services with all of the client's programs, does what was put off until now, and
// starts the machine again. False when it is going down already.
bool restartMachine();
// The same without the start: nothing runs until the next restart.
bool shutDownMachine();

// Ends the services and their supervisors where they stand; for use during a shutdown.
void killServices();

} // namespace platform
