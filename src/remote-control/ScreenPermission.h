#pragma once

#include "common/params/IParams.h"
#include "interprocess/messages/RemoteControlMessages.h"

namespace rc {

// Whether the technician may see the customer's screen at this moment.
//
// Two must agree: a technician has picked the session up, unless the customer has said no to it; and the
// customer has not paused. The screen also rests while the technician shares one of their own. What the
// customer has said outlives the process, since a new remote control comes with every reconnect.
class ScreenPermission {
public:
    using ScreenShareState = interprocess::ipcmessages::ScreenShareState;

    // Written by the session when the customer answers.
    static constexpr char declinedKey[] = "RemoteControlDeclined";
    static constexpr char pausedKey[] = "CustomerPausedScreenSharing";
    static constexpr char technicianSharesKey[] = "AgentScreenShareStarted";

    explicit ScreenPermission(common::IParams& params);

    void setPickedUp(bool isPickedUp) { _isPickedUp = isPickedUp; }
    void setScreenShare(ScreenShareState state);

    bool isGranted() const { return isAgreed() && !_isPaused; }
    // Nothing but the customer's pause stands in the way.
    bool isOnPause() const { return isAgreed() && _isPaused; }

private:
    bool isAgreed() const;

    common::IParams& _params;
    bool _isPickedUp = false;
    bool _isPaused;
    bool _doesTechnicianShare;
};

} // namespace rc
