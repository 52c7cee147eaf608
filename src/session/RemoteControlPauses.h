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

    // Returns whether this is new.
    bool set(Reason reason, bool holds) {
        const auto found = std::find(_reasons.begin(), _reasons.end(), reason);
        if (holds == (found != _reasons.end())) return false;
        holds ? _reasons.push_back(reason) : void(_reasons.erase(found));
        return true;
    }

    std::optional<Reason> latest() const {
        return _reasons.empty() ? std::nullopt : std::optional(_reasons.back());
    }

private:
    std::vector<Reason> _reasons;
};

} // namespace solvane::service
