#include "application/ScreenLock.h"

#include <map>
#include <memory>

#include <boost/assert.hpp>

#include "common/events/EventBus.h"
#include "common/events/SessionChangeEvent.h"

namespace common {

void playScreenLock(const interprocess::ipcmessages::ScreenLockEvent& event) {
    using interprocess::ipcmessages::SessionChange;
    static const std::map<SessionChange, SessionChangeEvent> changes{
        {SessionChange::ScreenLock, SessionChangeEvent::Locked},
        {SessionChange::ScreenUnlock, SessionChangeEvent::Unlocked},
        {SessionChange::SignOut, SessionChangeEvent::SignedOut},
        {SessionChange::SignIn, SessionChangeEvent::SignedIn}};
    const auto change = changes.find(event.lockEvent);
    BOOST_ASSERT_MSG(change != changes.end(), "unhandled lockEvent");
    if (change == changes.end()) return;
    events::EventBus::instance().post(std::make_shared<events::LogonSessionChangeEvent>(change->second));
}

} // namespace common
