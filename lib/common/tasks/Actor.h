#pragma once

#include <functional>
#include <map>
#include <memory>
#include <tuple>
#include <typeindex>
#include <utility>

#include "common/tasks/ITaskQueue.h"

namespace common {

// A state machine whose messages and changes of state are the tasks of one queue, so that they never run into
// each other:
//
//     Lamp::Lamp(...) : _actor(this, std::move(queue)) { _actor.become(&Lamp::stateOff); }
//     void Lamp::stateOff(Actor<Lamp>& actor) {
//         actor.subscribe<Press>([this](const Press&) { _actor.become(&Lamp::stateOn); });
//     }
//
// A state is the function that subscribes to the messages it knows. All others are dropped there. What was
// posted before a change of state meets the old one. Lives on the main thread, and what it still has to
// deliver goes with it.
template <typename T>
class Actor {
public:
    Actor(T* owner, std::unique_ptr<ITaskQueue> queue) : _owner(owner), _queue(std::move(queue)) {}
    virtual ~Actor() {
        _queue->finish([] {}, true);
    }
    Actor(const Actor&) = delete;
    Actor& operator=(const Actor&) = delete;

    template <typename Message>
    void post(Message message) {
        push([this, message = std::move(message)] { deliver<void>(message); });
    }
    // Delivered before it returns, to a handler with a result; a default one when the state has none.
    template <typename Result, typename Message>
    Result call(const Message& message) {
        return deliver<Result>(message);
    }

    // Takes the place of an earlier handler for these messages.
    template <typename Message, typename Result = void, typename Handler>
    void subscribe(Handler handler) {
        _subscriptions[typeid(Message)] = std::make_shared<Subscription<Result, Message>>(std::move(handler));
    }

    // What the running handler does after it still belongs to the old state.
    template <typename Owner, typename... Parameters, typename... Arguments>
    void become(void (Owner::*state)(Actor&, Parameters...), Arguments... arguments) {
        push([this, state, arguments = std::make_tuple(std::move(arguments)...)] {
            _subscriptions.clear();
            std::apply([&](const auto&... each) { (_owner->*state)(*this, each...); }, arguments);
        });
    }

private:
    struct ISubscription {
        virtual ~ISubscription() = default;
    };
    template <typename Result, typename Message>
    struct Subscription final : ISubscription {
        explicit Subscription(std::function<Result(const Message&)> handler) : handle(std::move(handler)) {}
        const std::function<Result(const Message&)> handle;
    };

    template <typename Result, typename Message>
    Result deliver(const Message& message) {
        const auto found = _subscriptions.find(typeid(Message));
        if (found == _subscriptions.end()) return Result();
        // The handler may subscribe anew.
        const auto subscription = std::dynamic_pointer_cast<Subscription<Result, Message>>(found->second);
        return subscription ? subscription->handle(message) : Result();
    }

    void push(std::function<void()> task) { _queue->push(std::move(task)); }

    T* const _owner;
    const std::unique_ptr<ITaskQueue> _queue;
    std::map<std::type_index, std::shared_ptr<ISubscription>> _subscriptions;
};

} // namespace common
