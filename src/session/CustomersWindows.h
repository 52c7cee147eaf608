#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <functional>

#include "common/events/EventBus.h"
#include "common/tasks/ITaskQueue.h"
#include "consent/TechnicianRights.h"
#include "screen/input/InputHook.h"
#include "session/LogonScreen.h"
#include "session/SignFile.h"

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
    // Rights and queue must outlive the object. The file tells the next process when the windows last spoke.
    CustomersWindows(consent::TechnicianRights& rights, bool hasCustomer, common::ITaskQueue& queue,
                     std::filesystem::path signs, std::function<void()> onGone,
                     std::function<void()> onHanging);
    ~CustomersWindows();
    CustomersWindows(const CustomersWindows&) = delete;
    CustomersWindows& operator=(const CustomersWindows&) = delete;

    static std::filesystem::path signFile();
    // As a session begins. What is younger may have ended under a click on "Pause".
    static void forgetFormer(std::chrono::milliseconds age);
    // The next ones need not know of these: no click is lost with them.
    void forget() { _areForgotten = true; }

    void setLinked(bool areLinked);
    // They say every second that they can be used, from the moment when they can be seen. Once the customer
    // has had the time for it, they count.
    void hear();
    // As they say, and since when they have been there, by GetTickCount64.
    void hearQuestions(bool areOpen, std::int64_t since);
    // In windows that hang, or have gone. One of them may have been on "Pause".
    void heedLostClicks();
    // So that nobody is there to see them.
    bool isUserAway() { return _logonScreen.isUserAway(); }

private:
    // Whoever has touched anything since they last spoke.
    void askWhoTouched();
    void noteSign();
    // Every second.
    void watch();
    void look();

    consent::TechnicianRights& _rights;
    const bool _hasCustomer;
    bool _areNeeded;
    const SignFile _signFile;
    const std::function<void()> _onGone, _onHanging;
    const CQDMTerminalInputHookHelper _hand{this};
    LogonScreen _logonScreen;
    common::events::IEventBus::Connection _sessionChanges;
    bool _areLinked = false;
    // It is known whether they are others than before.
    bool _haveMet = false;
    int _signs = 0;
    // For how many seconds they have not spoken, and somebody has been without them.
    int _silence = 0;
    int _absence = 0;
    bool _areForgotten = false;
    // As GetTickCount64 was when they last spoke to the process before this one.
    const std::uint64_t _formerSign;
    // When they last spoke to any process; 0 where nobody can have clicked in vain.
    std::uint64_t _lastSign;
    // When the customer had last no question for the control.
    std::uint64_t _unasked = GetTickCount64();
    std::uint64_t _unneededSince = GetTickCount64();
};

} // namespace solvane::service
