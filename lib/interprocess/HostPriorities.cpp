#include "interprocess/HostPriorities.h"

namespace interprocess {

HostPriorities hostPriorities(helper::ApplicationType guest) {
    using Kind = helper::ApplicationType;
    HostPriorities priorities{
        {Kind::None, 1000},
        {Kind::Attended, 300},
        {Kind::AttendedUi, 400},
        {Kind::ProcessChecker, 200},
        {Kind::Unattended, 300},
        {Kind::UnattendedUi, 400},
        {Kind::CustomerAttendedApp, 300},
        {Kind::CustomerAttendedAppUi, 400},
        {Kind::RemoteControl, 450},
    };
    priorities.emplace(guest, 500);
    return priorities;
}

} // namespace interprocess
