#pragma once

namespace platform {

// Tells all windows of the machine that the setting has changed.
void announceComposition();

} // namespace platform
