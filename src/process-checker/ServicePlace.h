#pragma once

#include <filesystem>

#include "common/params/IParams.h"

namespace solvane::processchecker {

// Where a session's service is to run: in a folder of its own among the computer's programs, since users can
// replace what lies in theirs. Empty when that fails.
std::filesystem::path placeForService();
// For that service, once its user's client has ended: takes over what that has kept.
void takeSession(const common::IParams& params);

} // namespace solvane::processchecker
