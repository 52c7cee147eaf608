#pragma once

#include <mutex>
#include <set>

#include "screen/mouse/Cursor.h"

class IQDMMouseUpdateCollector {
public:
    virtual ~IQDMMouseUpdateCollector() = default;
    // Called on the provider's thread.
    virtual void OnMousePositionChanged() = 0;
    virtual void OnCursorShapeChanged(const CQDMCursor& cursor) = 0;
};

// Detects changes of the mouse pointer.
class IQDMMouseUpdateProvider {
public:
    virtual ~IQDMMouseUpdateProvider() = default;
    virtual void AddListener(IQDMMouseUpdateCollector& listener) = 0;
    // After this, the listener gets no more calls.
    virtual bool RemoveListener(IQDMMouseUpdateCollector& listener) = 0;
};

// The common part of all mouse providers: the list of listeners.
class CQDMMouseUpdateProvider : public IQDMMouseUpdateProvider {
public:
    // IQDMMouseUpdateProvider
    void AddListener(IQDMMouseUpdateCollector& listener) override {
        const std::lock_guard lock(_listenersMutex);
        _listeners.insert(&listener);
    }
    bool RemoveListener(IQDMMouseUpdateCollector& listener) override {
        const std::lock_guard lock(_listenersMutex);
        return _listeners.erase(&listener) > 0;
    }

protected:
    void NotifyPosition() {
        const std::lock_guard lock(_listenersMutex);
        for (auto* const listener : _listeners) listener->OnMousePositionChanged();
    }
    void NotifyShape(const CQDMCursor& cursor) {
        const std::lock_guard lock(_listenersMutex);
        for (auto* const listener : _listeners) listener->OnCursorShapeChanged(cursor);
    }

private:
    std::mutex _listenersMutex;
    std::set<IQDMMouseUpdateCollector*> _listeners;
};
