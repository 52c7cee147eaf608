#pragma once

#include <memory>
#include <vector>

#include "screen/mouse/MouseProviders.h"

class CQDMProviderManager;

// Hears of the mouse pointer.
class IQDMMouseEventHandler {
public:
    virtual ~IQDMMouseEventHandler() = default;
    // On a thread of the screen server's, at first with what is there already. Neither may register anybody.
    virtual void OnCursorShape(const CQDMCursor& cursor) = 0;
    virtual void OnCursorPosition(POINT position) = 0;
};

// Tells its handlers of the pointer, however fast that changes: of its latest place and shape, on one thread
// for all of them. While there is no handler, there is no thread either, and nobody looks at the pointer.
class CQDMMouseManager final : private IQDMMouseUpdateCollector {
public:
    explicit CQDMMouseManager(CQDMProviderManager& providers) : _providers(providers) {}
    ~CQDMMouseManager() override;

    void Register(IQDMMouseEventHandler& handler);
    // It is not called any more.
    void Unregister(IQDMMouseEventHandler& handler);

private:
    // IQDMMouseUpdateCollector
    void OnMousePositionChanged() override;
    void OnCursorShapeChanged(const CQDMCursor& cursor) override;

    void start();
    void stop();
    void run();

    CQDMProviderManager& _providers;
    // While somebody comes or goes.
    std::mutex _registrationMutex;
    std::vector<DWORD> _subscribed;
    std::unique_ptr<CQDMThread> _thread;

    // While the handlers are called.
    std::mutex _handlersMutex;
    std::set<IQDMMouseEventHandler*> _handlers;

    // For what follows. It is free while handlers are called, so that they hold up no provider.
    std::mutex _stateMutex;
    std::condition_variable _changed;
    bool _isRunning = false;
    bool _hasMoved = false;
    bool _hasNewShape = false;
    CQDMCursor _cursor;
};
