#pragma once

#include <functional>
#include <map>
#include <memory>
#include <tuple>
#include <typeindex>
#include <utility>

#include "common/tasks/ITaskQueue.h"

namespace common {

// A state machine. Its messages and changes of state are tasks of one queue, and run one after the other:
//
//     Lamp::Lamp(...) : _actor(this, std::move(queue)) { _actor.become(&Lamp::stateOff); }
//     void Lamp::stateOff(Actor<Lamp>& actor) {
//         actor.subscribe<Press>([this](const Press&) { _actor.become(&Lamp::stateOn); });
//     }
//
// Each state is a function that subscribes to the messages of the state. Other messages are dropped. A
// message that was posted before a change of state is for the old state. Use it on the main thread. Its end
// drops the messages that wait.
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
    // Calls the state's handler at once and returns its result, or a default one when there is no handler.
    template <typename Result, typename Message>
    Result call(const Message& message) {
        return deliver<Result>(message);
    }

    // Replaces the state's earlier handler for these messages.
    template <typename Message, typename Result = void, typename Handler>
    void subscribe(Handler handler) {
        _subscriptions[typeid(Message)] = std::make_shared<Subscription<Result, Message>>(std::move(handler));
    }

    // The running handler still belongs to the old state until its end.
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
        // The handler may replace itself.
        const auto subscription = std::dynamic_pointer_cast<Subscription<Result, Message>>(found->second);
        return subscription ? subscription->handle(message) : Result();
    }

    void push(std::function<void()> task) { _queue->push(std::move(task)); }

    T* const _owner;
    const std::unique_ptr<ITaskQueue> _queue;
    std::map<std::type_index, std::shared_ptr<ISubscription>> _subscriptions;
};

} // namespace common
