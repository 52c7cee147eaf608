#include "interprocess/queues/PeerProcess.h"

#include "system/ApplicationLauncher.h"
#include "system/ClientProcess.h"

namespace interprocess {

std::shared_ptr<const PeerProcess> PeerProcess::find(const std::string& name) {
    const auto kind = helper::toApplicationType(name);
    for (const auto program : helper::speakersFor(kind)) {
        const auto running = common::wts::FindProcessesByPath(helper::getApplicationPath(program));
        // The latest process is the likeliest one.
        for (auto id = running.rbegin(); id != running.rend(); ++id) {
            // Its number can't have gone to another process during the question: the process was opened
            // before, and runs after it.
            std::shared_ptr<const PeerProcess> process(new PeerProcess(*id));
            if (helper::findFault(*id, kind).empty() && process->isRunning()) return process;
        }
    }
    return nullptr;
}

PeerProcess::PeerProcess(DWORD id) : _id(id), _process(OpenProcess(SYNCHRONIZE, FALSE, id)) {}

bool PeerProcess::isRunning() const {
    return _process.isValid() && WaitForSingleObject(_process.get(), 0) == WAIT_TIMEOUT;
}

} // namespace interprocess
