#pragma once

namespace platform {

// The machine has been restarted: its time counts from now on.
void noteMachineStart();

} // namespace platform
