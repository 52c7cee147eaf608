#pragma once

#include <condition_variable>
#include <mutex>
#include <set>

#include "screen/mouse/Cursor.h"
#include "screen/runtime/Thread.h"

class IQDMMouseUpdateCollector {
public:
    virtual ~IQDMMouseUpdateCollector() = default;
    // On the provider's thread.
    virtual void OnMousePositionChanged() = 0;
    virtual void OnCursorShapeChanged(const CQDMCursor& cursor) = 0;
};

// Learns in one way or another of what happens to the mouse pointer.
class IQDMMouseUpdateProvider {
public:
    virtual ~IQDMMouseUpdateProvider() = default;
    virtual void AddListener(IQDMMouseUpdateCollector& listener) = 0;
    // It is not called any more.
    virtual bool RemoveListener(IQDMMouseUpdateCollector& listener) = 0;
};

// Looks at the pointer now and then, for as long as it lives.
class CQDMMousePollProvider : public IQDMMouseUpdateProvider {
public:
    ~CQDMMousePollProvider() override;

    // IQDMMouseUpdateProvider
    void AddListener(IQDMMouseUpdateCollector& listener) override;
    bool RemoveListener(IQDMMouseUpdateCollector& listener) override;

protected:
    CQDMMousePollProvider(const char* threadName, std::chrono::milliseconds interval);

    // To be called at the end of every constructor, and at the beginning of every destructor.
    void Start() { _thread.Start(); }
    void Stop();
    // Tells the listeners, if there is something new.
    virtual void Look() = 0;
    template <typename Call>
    void Notify(const Call& call) {
        for (auto* const listener : _listeners) call(*listener);
    }

private:
    void run();

    const std::chrono::milliseconds _interval;
    std::mutex _mutex;
    std::condition_variable _changed;
    bool _isStopping = false;
    std::set<IQDMMouseUpdateCollector*> _listeners;
    CQDMThread _thread;
};

class CQDMMouseShapeProvider final : public CQDMMousePollProvider {
public:
    CQDMMouseShapeProvider();
    ~CQDMMouseShapeProvider() override { Stop(); }

private:
    void Look() override;

    CQDMCursor _cursor;
};

class CQDMMouseMovePollProvider final : public CQDMMousePollProvider {
public:
    CQDMMouseMovePollProvider();
    ~CQDMMouseMovePollProvider() override { Stop(); }

private:
    void Look() override;

    POINT _position = QDMGetCursorPosition();
};
