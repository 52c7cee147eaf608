#include "common/params/Parameters.h"

#include <algorithm>
#include <iterator>

namespace param {
namespace {

// clang-format off
const Parameter* const own[] = {
    &AgentScreenShareStarted, &ApplicationType, &Encrypted, &HasAsked,
    &HostId, &LastPlayedCrash, &PasswordGuesses, &Rebooted, &RegisteredProcess, &Salt, &Service,
    &ServiceName, &SessionEnded, &SessionFromUA, &SessionSalt, &StartedBy, &WorkFolder, &WtsRdpMode,
    &WtsStartingSessionId, &WtsStartingUsername, &delsvc, &msiinstanceguid, &starterpid};
// clang-format on

} // namespace

bool isClientsOwn(std::string_view name) {
    return std::any_of(std::begin(own), std::end(own), [&](const auto* row) { return name == row->name; });
}

} // namespace param
