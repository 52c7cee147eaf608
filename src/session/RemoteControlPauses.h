#pragma once

#include <algorithm>
#include <optional>
#include <vector>

#include "session/protocol/backend_generated.h"

namespace solvane::service {

// Why the technician can't control the computer at the moment. The latest reason is the one that he is told.
class RemoteControlPauses {
public:
    using Reason = SolvaneProtocol::RemoteControlPauseReason;

    // Questions can be open at the same time, and each counts. The others are conditions, which a new remote
    // control reports anew: they hold once.
    void add(Reason reason) {
        const bool isKnown = std::find(_reasons.begin(), _reasons.end(), reason) != _reasons.end();
        if (reason == Reason::PermissionQuestion || !isKnown) _reasons.push_back(reason);
    }

    void remove(Reason reason) {
        const auto latest = std::find(_reasons.rbegin(), _reasons.rend(), reason);
        if (latest != _reasons.rend()) _reasons.erase(std::next(latest).base());
    }

    void removeAll(Reason reason) {
        _reasons.erase(std::remove(_reasons.begin(), _reasons.end(), reason), _reasons.end());
    }

    void removeConditions() {
        const auto isCondition = [](Reason reason) { return reason != Reason::PermissionQuestion; };
        _reasons.erase(std::remove_if(_reasons.begin(), _reasons.end(), isCondition), _reasons.end());
    }

    std::optional<Reason> latest() const {
        return _reasons.empty() ? std::nullopt : std::optional(_reasons.back());
    }

private:
    std::vector<Reason> _reasons;
};

} // namespace solvane::service
