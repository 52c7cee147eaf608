#pragma once

#include <memory>
#include <vector>

#include "screen/mouse/MouseProviders.h"

class CQDMProviderManager;

// Gets the changes of the mouse pointer.
class IQDMMouseEventHandler {
public:
    virtual ~IQDMMouseEventHandler() = default;
    // Called on a thread of the screen server, first with the present state. Don't register or unregister a
    // handler in these calls.
    virtual void OnCursorShape(const CQDMCursor& cursor) = 0;
    virtual void OnCursorPosition(POINT position) = 0;
};

// Reports the latest place and shape of the pointer to all handlers, on one thread. Without a handler, there
// is no thread and the pointer is not watched.
class CQDMMouseManager final : private IQDMMouseUpdateCollector {
public:
    explicit CQDMMouseManager(CQDMProviderManager& providers) : _providers(providers) {}
    ~CQDMMouseManager() override;

    void Register(IQDMMouseEventHandler& handler);
    // After this, the handler gets no more calls.
    void Unregister(IQDMMouseEventHandler& handler);

private:
    // IQDMMouseUpdateCollector
    void OnMousePositionChanged() override;
    void OnCursorShapeChanged(const CQDMCursor& cursor) override;

    void start();
    void stop();
    void run();

    CQDMProviderManager& _providers;
    // Locked while a handler is added or removed.
    std::mutex _registrationMutex;
    std::vector<DWORD> _subscribed;
    std::unique_ptr<CQDMThread> _thread;

    // Locked while the handlers are called.
    std::mutex _handlersMutex;
    std::set<IQDMMouseEventHandler*> _handlers;

    // For the members below. It is not locked during the calls of the handlers, so that no provider has to
    // wait.
    std::mutex _stateMutex;
    std::condition_variable _changed;
    bool _isRunning = false;
    bool _hasMoved = false;
    bool _hasNewShape = false;
    CQDMCursor _cursor;
};
