#include "screen/mouse/MouseManager.h"

#include <utility>

#include "screen/capture/IQDMScreen.h"
#include "screen/providers/ProviderManager.h"

CQDMMouseManager::~CQDMMouseManager() {
    if (_thread) stop();
}

void CQDMMouseManager::Register(IQDMMouseEventHandler& handler) {
    const std::lock_guard registration(_registrationMutex);
    {
        const std::lock_guard lock(_handlersMutex);
        _handlers.insert(&handler);
    }
    if (!_thread) start();
    const std::lock_guard lock(_stateMutex);
    _hasMoved = _hasNewShape = true;
    _changed.notify_all();
}

void CQDMMouseManager::Unregister(IQDMMouseEventHandler& handler) {
    const std::lock_guard registration(_registrationMutex);
    bool isLast;
    {
        const std::lock_guard lock(_handlersMutex);
        isLast = _handlers.erase(&handler) > 0 && _handlers.empty();
    }
    if (isLast) stop();
}

void CQDMMouseManager::start() {
    _cursor.Capture();
    // Not every system reports changes of the pointer.
    if (_providers.SubscribeMouse(*this, QDMMouseHookProvider)) {
        _subscribed = {QDMMouseHookProvider};
    } else {
        _subscribed = {QDMMouseMovePollProvider, QDMMouseShapeProvider};
        for (const auto provider : _subscribed) _providers.SubscribeMouse(*this, provider);
    }
    _isRunning = true;
    _thread = std::make_unique<CQDMThread>(
        "MouseUpdateCollector", [](void* manager) { static_cast<CQDMMouseManager*>(manager)->run(); }, this);
    _thread->Start();
}

void CQDMMouseManager::stop() {
    for (const auto provider : _subscribed) _providers.UnsubscribeMouse(*this, provider);
    {
        const std::lock_guard lock(_stateMutex);
        _isRunning = false;
        _changed.notify_all();
    }
    _thread = nullptr;
}

void CQDMMouseManager::OnMousePositionChanged() {
    const std::lock_guard lock(_stateMutex);
    _hasMoved = true;
    _changed.notify_all();
}

void CQDMMouseManager::OnCursorShapeChanged(const CQDMCursor& cursor) {
    const std::lock_guard lock(_stateMutex);
    _cursor = cursor;
    _hasNewShape = true;
    _changed.notify_all();
}

void CQDMMouseManager::run() {
    std::unique_lock lock(_stateMutex);
    while (true) {
        _changed.wait(lock, [this] { return !_isRunning || _hasMoved || _hasNewShape; });
        if (!_isRunning) return;
        const bool hasMoved = std::exchange(_hasMoved, false),
                   hasNewShape = std::exchange(_hasNewShape, false);
        const auto cursor = _cursor;
        lock.unlock();
        const auto position = QDMGetCursorPosition();
        {
            const std::lock_guard handlers(_handlersMutex);
            for (auto* const handler : _handlers) {
                if (hasMoved) handler->OnCursorPosition(position);
                if (hasNewShape) handler->OnCursorShape(cursor);
            }
        }
        lock.lock();
    }
}
