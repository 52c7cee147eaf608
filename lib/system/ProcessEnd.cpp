#include "system/ProcessEnd.h"

#include <utility>

#include "platform/system/ProcessDescriptor.h"
#include "synchapi.h"

namespace common::util {

ProcessEnd::ProcessEnd(IMainLoop& loop, std::function<void()> onEnd)
    : _loop(loop), _onEnd(std::move(onEnd)) {}

bool ProcessEnd::follow(DWORD processId) {
    if (std::exchange(_processId, processId) == processId) return static_cast<bool>(_watch);
    _watch.reset();
    _process.reset(processId == wts::noProcess ? nullptr : OpenProcess(SYNCHRONIZE, FALSE, processId));
    const int descriptor = _process.isValid() ? processDescriptor(_process.get()) : -1;
    if (descriptor < 0) return false;
    _watch = _loop.watch(descriptor, [this] {
        _watch.reset();
        _onEnd();
    });
    return true;
}

bool ProcessEnd::isRunning(DWORD processId) const {
    DWORD exitCode = 0;
    return processId == _processId && _watch && GetExitCodeProcess(_process.get(), &exitCode) &&
           exitCode == STILL_ACTIVE;
}

} // namespace common::util
