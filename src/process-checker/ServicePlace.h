#pragma once

#include <filesystem>

#include "common/params/IParams.h"

namespace solvane::processchecker {

// Where a session's service is to run, for an administrator who registers it. That is here, or in a folder of
// its own among the computer's programs: the user owns what lies here, and whatever they put in its place
// would run as the system, or be what another user has said. Empty when that fails.
std::filesystem::path placeForService();
// For that service, once the client has ended that has begun in the user's folder. What the session has kept
// there, and what the customer has said, it takes from there once, and as the user who began it.
void takeSession(const common::IParams& params);

} // namespace solvane::processchecker
