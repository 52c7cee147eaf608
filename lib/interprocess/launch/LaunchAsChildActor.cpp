#include "interprocess/launch/LaunchAsChildActor.h"

#include "system/ApplicationLauncher.h"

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
    _process.reset(OpenProcess(PROCESS_ALL_ACCESS, FALSE, started.processId));
    logger().info("wait process to connect, pid: %u", started.processId);
    return true;
}

void LaunchAsChildActor::terminate() {
    if (_process.isValid()) TerminateProcess(_process.get(), 0);
    _process.reset();
}

bool LaunchAsChildActor::isRunning() const {
    return WaitForSingleObject(_process.get(), 0) == WAIT_TIMEOUT;
}

} // namespace interprocess
