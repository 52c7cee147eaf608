#pragma once

namespace platform {

// What a computer has when it leaves the shop: its identity, an account, a session on the console, registry
// values.
void setUpNewMachine();

} // namespace platform
