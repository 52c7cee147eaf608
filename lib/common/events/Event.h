#pragma once

namespace common::events {

// The base of what travels on the event bus, always in shared ownership.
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
