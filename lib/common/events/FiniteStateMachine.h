#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <type_traits>
#include <utility>

#include "common/events/Delegate.h"

namespace common {

template <typename Owner, typename State, typename Event>
class FiniteStateMachine;

// Hears the changes of a state machine, for its owner's log.
template <typename Owner, typename State, typename Event>
class FiniteStateMachineDelegate {
public:
    using Machine = FiniteStateMachine<Owner, State, Event>;

    virtual ~FiniteStateMachineDelegate() = default;

    virtual void onStateChange(Machine*, const State& /*from*/, const State& /*to*/) {}
    virtual void onWillDoEvent(Machine*, const State&, const Event&) {}
    virtual void onDropEvent(Machine*, const State&, const Event&) {}
};

// A state machine: a table from state and event to a member function of the owner, which returns the next
// state. It starts in the state with the value 0.
//
//     State connect(const std::string& url);
//     _machine.addTransition(State::Idle, Event::Connect, &Connector::connect);
//     _machine.raiseEvent(Event::Connect, "wss://...");
//
// An event is dropped when its state has no handler for it, or one with other arguments. Types are compared
// without const and references, and each C string counts as std::string. No other type is converted, so name
// the handler's type where it differs: raiseEvent<std::uint32_t>(Event::Count, 5).
//
// Any thread may raise events. They are handled one at a time. When a handler raises another event, that one
// still meets the old state, and the first handler's result becomes the new state.
template <typename Owner, typename State, typename Event>
class FiniteStateMachine final : public Delegate<FiniteStateMachineDelegate<Owner, State, Event>> {
public:
    explicit FiniteStateMachine(Owner* owner) : _owner(owner) {}

    template <typename... Parameters>
    void addTransition(State state, Event event, State (Owner::*handler)(Parameters...)) {
        static_assert((std::is_same_v<Argument<Parameters>, std::decay_t<Parameters>> && ...),
                      "C strings arrive as std::string or std::wstring");
        const std::lock_guard lock(_mutex);
        _table[state][event] = std::make_unique<FunctionPointer<Argument<Parameters>...>>(handler);
    }

    template <typename... Arguments>
    void raiseEvent(Event event, Arguments&&... arguments) {
        const std::lock_guard lock(_mutex);
        const State state = _state;
        auto* const delegate = this->delegate();
        const auto* handler = dynamic_cast<FunctionPointer<Argument<Arguments>...>*>(find(state, event));
        if (!handler) {
            if (delegate) delegate->onDropEvent(this, state, event);
            return;
        }
        if (delegate) delegate->onWillDoEvent(this, state, event);
        setState(handler->call(_owner, Argument<Arguments>(std::forward<Arguments>(arguments))...));
    }

    State state() const {
        const std::lock_guard lock(_mutex);
        return _state;
    }

private:
    template <typename T>
    struct ArgumentOf {
        using Type = T;
    };
    template <typename Char>
    struct ArgumentOf<Char*> {
        using Text = std::remove_const_t<Char>;
        using Type =
            std::conditional_t<std::is_same_v<Text, char>, std::string,
                               std::conditional_t<std::is_same_v<Text, wchar_t>, std::wstring, Char*>>;
    };
    template <typename T>
    using Argument = typename ArgumentOf<std::decay_t<T>>::Type;

    struct IFunctionPointer {
        virtual ~IFunctionPointer() = default;
    };
    template <typename... Arguments>
    struct FunctionPointer final : IFunctionPointer {
        using Call = std::function<State(Owner*, Arguments&&...)>;

        explicit FunctionPointer(Call call) : call(std::move(call)) {}

        const Call call;
    };

    IFunctionPointer* find(State state, Event event) const {
        const auto events = _table.find(state);
        if (events == _table.end()) return nullptr;
        const auto handler = events->second.find(event);
        return handler == events->second.end() ? nullptr : handler->second.get();
    }

    void setState(State state) {
        const State previous = std::exchange(_state, state);
        if (previous == state) return;
        if (auto* const delegate = this->delegate()) delegate->onStateChange(this, previous, state);
    }

    Owner* const _owner;
    State _state{};
    std::map<State, std::map<Event, std::unique_ptr<IFunctionPointer>>> _table;
    mutable std::recursive_mutex _mutex;
};

} // namespace common
