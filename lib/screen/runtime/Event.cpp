#include "screen/runtime/Event.h"

#include "screen/runtime/Waiting.h"

void CQDMEvent::Set() {
    const std::lock_guard lock(_mutex);
    _isSet = true;
    _changed.notify_all();
}

void CQDMEvent::Reset() {
    const std::lock_guard lock(_mutex);
    _isSet = false;
}

DWORD CQDMEvent::Wait(DWORD milliseconds) {
    std::unique_lock lock(_mutex);
    if (!QDMWaitFor(_changed, lock, milliseconds, [this] { return _isSet; })) return QDMTimeout;
    _isSet = _isManual;
    return QDMSuccess;
}
