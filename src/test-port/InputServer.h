#pragma once

#include <memory>

#include "screen/input/IQDMTerminalInputServer.h"

namespace testport {

// The technician's mouse and keyboard. The component test hears of each key that is taken.
std::unique_ptr<IQDMTerminalInputServer> createInputServer();

} // namespace testport
