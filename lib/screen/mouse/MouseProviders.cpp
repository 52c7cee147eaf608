#include "screen/mouse/MouseProviders.h"

#include <utility>

using namespace std::chrono_literals;

CQDMMousePollProvider::CQDMMousePollProvider(const char* threadName, std::chrono::milliseconds interval)
    : _interval(interval),
      _thread(
          threadName, [](void* provider) { static_cast<CQDMMousePollProvider*>(provider)->run(); }, this) {}

void CQDMMousePollProvider::Stop() {
    {
        const std::lock_guard lock(_mutex);
        _isStopping = true;
        _changed.notify_all();
    }
    _thread.Wait(INFINITE);
}

void CQDMMousePollProvider::run() {
    std::unique_lock lock(_mutex);
    while (!_changed.wait_for(lock, _interval, [this] { return _isStopping; })) Look();
}

CQDMMouseShapeProvider::CQDMMouseShapeProvider() : CQDMMousePollProvider("CursorShapePollThread", 300ms) {
    Start();
}

void CQDMMouseShapeProvider::Look() {
    CQDMCursor cursor;
    if (!cursor.Capture() || cursor.IsSame(_cursor)) return;
    _cursor = std::move(cursor);
    NotifyShape(_cursor);
}

CQDMMouseMovePollProvider::CQDMMouseMovePollProvider() : CQDMMousePollProvider("CursorMovePollThread", 40ms) {
    Start();
}

void CQDMMouseMovePollProvider::Look() {
    const auto position = QDMGetCursorPosition();
    if (position.x == _position.x && position.y == _position.y) return;
    _position = position;
    NotifyPosition();
}
