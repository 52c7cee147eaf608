#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <system_error>
#include <vector>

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

// The client's own, and nothing that others have put in their place. Where the computer's programs are, they
// are signed as this one is, and for everybody to run.
std::error_code copyPrograms(const std::filesystem::path& from, const std::filesystem::path& to);
// The same for one that is to be read. Empty, too, where a link stands in its place.
std::string readTrusted(const std::filesystem::path& file);

// Whether others can put files beside this program, which it could take for the client's. Nothing but a
// session can begin there.
bool isAmongOthersFiles();

// Whether an agent has been installed where this program lies. Its programs are in every download.
bool isAgentHere();

} // namespace common
