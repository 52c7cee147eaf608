#pragma once

#include <optional>
#include <string>
#include <vector>

namespace common {

// For the first start of a session's client, before anything beside the program is read. Where other users of
// the computer may create files, as in a common folder for downloads, whatever a process finds there could be
// theirs. So the client goes on in a private folder that has a copy of its own programs and of the customer's
// "params.json", and nothing else. So it does where it may not write itself, and where anything else lies. At
// the session's end that folder goes, and the download stays.
//
// The exit code of the launcher that has done its work there; nothing when this one can.
std::optional<int> startInPrivateFolder(std::vector<std::string> arguments);

} // namespace common
