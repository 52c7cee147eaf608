#pragma once

#include <functional>

#include "common/events/EventBus.h"
#include "common/tasks/ITaskQueue.h"
#include "consent/TechnicianRights.h"
#include "screen/input/InputHook.h"
#include "session/LogonScreen.h"

namespace solvane::service {

// The windows in which the customer pauses and ends the session. Without them the technician may do nothing;
// and where they stay away, whoever ends them again and again has the session end. Nobody misses them at the
// logon screen. A computer that nobody sits at may have none; but where somebody has a desktop, or they have
// been there, they are waited for. Those that hang are as good as none, and make room for new ones in the
// end.
//
// They also tell when they show a question. Only they know: until they have spoken, however busy they are,
// there may be one.
//
// Lives on the main thread.
class CustomersWindows {
public:
    // Rights and queue must outlive the object.
    CustomersWindows(consent::TechnicianRights& rights, bool hasCustomer, common::ITaskQueue& queue,
                     std::function<void()> onGone, std::function<void()> onHanging);
    ~CustomersWindows() {
        _sessionChanges.disconnect();
        _rights.setHands({});
    }
    CustomersWindows(const CustomersWindows&) = delete;
    CustomersWindows& operator=(const CustomersWindows&) = delete;

    void setLinked(bool areLinked);
    // Those of the process before this one have gone with it.
    void missFormer();
    // They say every second that they can be used, from the moment when they can be seen. Once the customer
    // has had the time for it, they count.
    void hear();
    // As they say.
    void setQuestions(bool areOpen) { _rights.set(consent::Obstacle::QuestionOpen, areOpen); }
    // In windows that hang, or have gone. One of them may have been on "Pause".
    void heedLostClicks() { heedLostClicks(longestSilence); }
    // So that nobody is there to see them.
    bool isUserAway() { return _logonScreen.isUserAway(); }

private:
    // In seconds. By then the system, too, says of a window that it does not answer.
    static constexpr int longestSilence = 5;

    void heedLostClicks(int silence);
    // Every second.
    void watch();
    void look();

    consent::TechnicianRights& _rights;
    const bool _hasCustomer;
    bool _areNeeded;
    const std::function<void()> _onGone, _onHanging;
    const CQDMTerminalInputHookHelper _hand{this};
    LogonScreen _logonScreen;
    common::events::IEventBus::Connection _sessionChanges;
    bool _areLinked = false;
    int _signs = 0;
    // For how many seconds they have not spoken, and somebody has been without them.
    int _silence = 0;
    int _absence = 0;
    // As GetTickCount64 was when they last spoke.
    std::uint64_t _lastSign = 0;
    // They have gone, and no others have spoken yet.
    bool _areMissed = false;
    // When the customer had last no question for the control.
    std::uint64_t _unasked = GetTickCount64();
    std::uint64_t _unneededSince = GetTickCount64();
};

} // namespace solvane::service
