#pragma once

namespace common::events {

// The base class of the events on the event bus.
class BaseEvent {
public:
    virtual ~BaseEvent() = default;
    virtual int type() const = 0;
};

template <int N>
class Event : public BaseEvent {
public:
    static constexpr int Type = N;

    int type() const final { return N; }
};

} // namespace common::events
