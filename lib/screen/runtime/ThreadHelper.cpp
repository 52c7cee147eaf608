#include "screen/runtime/ThreadHelper.h"

bool CQDMThreadHelper::StartThread(const char* name) {
    if (_thread) return false;
    _start = {};
    _thread = std::make_unique<CQDMThread>(
        name,
        [](void* helper) {
            auto& self = *static_cast<CQDMThreadHelper*>(helper);
            const bool isReady = self.OnThreadInit();
            self._start.set_value(isReady);
            if (isReady) self.Run();
        },
        this);
    if (_thread->Start() && _start.get_future().get()) return true;
    _thread = nullptr;
    return false;
}

bool CQDMThreadHelper::StopThread() {
    if (!_thread) return false;
    RequestStop();
    _thread = nullptr;
    return true;
}
