#pragma once

#include <filesystem>

#include "common/params/IParams.h"

namespace solvane::processchecker {

// Makes the folder in which a session's Windows service runs, among the computer's programs: users can
// replace what lies in their own folders. Empty when that fails.
std::filesystem::path placeForService();
// Called by that service, once the client in the user's folder has ended: takes over what this client has
// kept.
void takeSession(const common::IParams& params);

} // namespace solvane::processchecker
