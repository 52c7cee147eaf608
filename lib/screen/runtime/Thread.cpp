#include "screen/runtime/Thread.h"

#include <system_error>

#include "text/Text.h"
#include "windows.h"

CQDMThread::~CQDMThread() {
    if (_thread.joinable()) _thread.join();
}

bool CQDMThread::Start() {
    if (_thread.joinable()) _thread.join();
    try {
        std::packaged_task<void()> task([this] {
            SetThreadDescription(GetCurrentThread(), text::toWide(_name).c_str());
            Run();
        });
        _end = task.get_future().share();
        _thread = std::thread(std::move(task));
        return true;
    } catch (const std::system_error&) {
        return false;
    }
}

DWORD CQDMThread::Wait(DWORD milliseconds) const {
    if (!_end.valid()) return QDMSuccess;
    if (milliseconds == INFINITE) {
        _end.wait();
        return QDMSuccess;
    }
    const auto state = _end.wait_for(std::chrono::milliseconds(milliseconds));
    return state == std::future_status::ready ? QDMSuccess : QDMTimeout;
}
