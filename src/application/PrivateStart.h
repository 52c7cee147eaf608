#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "common/params/IParams.h"

namespace common {

// For the first start of a session's client, before anything beside the program is read. It goes on in a
// private folder that has a copy of its own programs and of the customer's "params.json", and nothing else.
// At the session's end that folder goes, and the download stays with all that lies beside it. Where other
// users of the computer may create files, as in a common folder for downloads, whatever a process finds could
// be theirs, too.
//
// Only a client that lies where programs are, and alone can write there, begins in its own place.
//
// The exit code of the launcher that has done its work there; nothing when this one can.
std::optional<int> startInPrivateFolder(std::vector<std::string> arguments);

// Where a session's service is to run, for an administrator who registers it. That is here, or in a folder of
// its own among the computer's programs: the user owns what lies here, and whatever they put in its place
// would run as the system, or be what another user has said. Empty when that fails.
std::filesystem::path placeForService(const IParams& params);
// For that service, once the client has ended that has begun in the user's folder. What the session has kept
// there, and what the customer has said, it takes from there once, and as the user who began it.
void takeSession(const IParams& params);

// Whether others can put files beside this program, which it could take for the client's. Nothing but a
// session can begin there.
bool isAmongOthersFiles();

// Whether an agent has been installed where this program lies. Its programs are in every download.
bool isAgentHere();

} // namespace common
