#pragma once

namespace platform {

// Sets up a new machine: its identity, an account, a session at the console, and registry values.
void setUpNewMachine();

} // namespace platform
