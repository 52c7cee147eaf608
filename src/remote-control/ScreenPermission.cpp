#include "remote-control/ScreenPermission.h"

namespace rc {

ScreenPermission::ScreenPermission(common::IParams& params)
    : _params(params),
      _isPaused(params.getBool(pausedKey, false)),
      _doesTechnicianShare(params.getBool(technicianSharesKey, false)) {}

void ScreenPermission::setScreenShare(ScreenShareState state) {
    switch (state) {
        case ScreenShareState::TechnicianStarted:
            _doesTechnicianShare = true;
            break;
        case ScreenShareState::TechnicianEnded:
        case ScreenShareState::CustomerStarted:
            _doesTechnicianShare = false;
            break;
        case ScreenShareState::CustomerPaused:
        case ScreenShareState::CustomerResumed:
            _isPaused = state == ScreenShareState::CustomerPaused;
            _params.setBool(pausedKey, _isPaused);
            break;
        default:
            break;
    }
}

bool ScreenPermission::isAgreed() const {
    return _isPickedUp && !_doesTechnicianShare && !_params.getBool(declinedKey, false);
}

} // namespace rc
