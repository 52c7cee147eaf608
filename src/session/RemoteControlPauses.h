#pragma once

#include <algorithm>
#include <optional>
#include <vector>

#include "session/protocol/backend_generated.h"

namespace solvane::service {

// The reasons why the technician can't control the computer at the moment. The technician is told the latest
// one.
class RemoteControlPauses {
public:
    using Reason = SolvaneProtocol::RemoteControlPauseReason;

    // False when nothing changes.
    bool set(Reason reason, bool holds) {
        const auto found = std::find(_reasons.begin(), _reasons.end(), reason);
        const bool isKnown = found != _reasons.end();
        if (isKnown == holds) return false;
        isKnown ? void(_reasons.erase(found)) : _reasons.push_back(reason);
        return true;
    }

    std::optional<Reason> latest() const {
        return _reasons.empty() ? std::nullopt : std::optional(_reasons.back());
    }

private:
    std::vector<Reason> _reasons;
};

} // namespace solvane::service
