#pragma once

namespace platform {

// Tells the windows of the machine that the setting is another one.
void announceComposition();

} // namespace platform
