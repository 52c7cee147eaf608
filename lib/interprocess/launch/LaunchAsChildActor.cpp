#include "interprocess/launch/LaunchAsChildActor.h"

#include <utility>

#include "system/ApplicationLauncher.h"
#include "system/ProcessState.h"

namespace interprocess {

LaunchAsChildActor::~LaunchAsChildActor() {
    terminate();
}

bool LaunchAsChildActor::launch(DWORD) {
    logger().info("launching");
    common::wts::StartedProcess started;
    if (!helper::sendRequestLaunchApplication(common::wts::noSession, applicationType(), {},
                                              helper::LaunchMode::Child, started)) {
        logger().error("unable to launch application: '%s'", kind());
        return false;
    }
    _process = started.processId;
    logger().info("wait process to connect, pid: %u", _process);
    return true;
}

void LaunchAsChildActor::terminate() {
    const auto process = std::exchange(_process, common::wts::noProcess);
    if (common::util::isProcessRunning(process) == common::util::ProcessState::Running) {
        common::wts::KillProcessAsync(process);
    }
}

bool LaunchAsChildActor::isRunning() const {
    return common::util::isProcessRunning(_process) == common::util::ProcessState::Running;
}

} // namespace interprocess
