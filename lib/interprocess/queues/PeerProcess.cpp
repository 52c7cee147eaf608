#include "interprocess/queues/PeerProcess.h"

#include "system/ApplicationLauncher.h"

namespace interprocess {

std::shared_ptr<const PeerProcess> PeerProcess::find(const std::string& name) {
    const auto id = helper::findApplication(helper::toApplicationType(name));
    if (id == common::wts::noProcess) return nullptr;
    std::shared_ptr<const PeerProcess> process(new PeerProcess(id));
    return process->isRunning() ? process : nullptr;
}

PeerProcess::PeerProcess(DWORD id) : _id(id), _process(OpenProcess(SYNCHRONIZE, FALSE, id)) {}

bool PeerProcess::isRunning() const {
    return _process.isValid() && WaitForSingleObject(_process.get(), 0) == WAIT_TIMEOUT;
}

} // namespace interprocess
