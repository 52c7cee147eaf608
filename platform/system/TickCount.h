#pragma once

namespace platform {

// The machine was restarted: its time begins again with 0.
void noteMachineStart();

} // namespace platform
