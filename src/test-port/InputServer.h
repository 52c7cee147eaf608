#pragma once

#include <memory>

#include "screen/input/IQDMTerminalInputServer.h"

namespace testport {

// Plays the technician's mouse and keys. The component test hears of each key that has been played.
std::unique_ptr<IQDMTerminalInputServer> createInputServer();

} // namespace testport
