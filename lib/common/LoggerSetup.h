#pragma once

#include <string>

#include "common/IParams.h"

namespace common {

// Starts the process's logging at the level of the parameter "LogLevel" (Info when it has none), and writes
// the level in force back to the parameters.
void startLogger(const std::string& application, IParams& params);

} // namespace common
