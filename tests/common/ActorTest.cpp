#include <string>

#include <catch2/catch.hpp>

#include "common/tasks/Actor.h"
#include "support/ManualTaskQueue.h"

namespace {

struct Word {
    std::string text;
};
struct Unknown {};
struct Question {};

class Listener {
public:
    explicit Listener(ManualTaskQueue*& queue) {
        auto owned = std::make_unique<ManualTaskQueue>();
        queue = owned.get();
        actor = std::make_unique<common::Actor<Listener>>(this, std::move(owned));
        actor->become(&Listener::stateIdle);
    }

    void stateIdle(common::Actor<Listener>& actor) {
        heard += "idle ";
        actor.subscribe<Question, int>([](const Question&) { return 42; });
    }
    void stateListening(common::Actor<Listener>& actor, std::string greeting) {
        heard += greeting + " ";
        actor.subscribe<Word>([](const Word&) { FAIL("this handler was replaced"); });
        actor.subscribe<Word>([this, &actor](const Word& word) {
            if (word.text == "stop") actor.become(&Listener::stateIdle);
            heard += word.text + " ";
        });
    }

    std::string heard;
    std::unique_ptr<common::Actor<Listener>> actor;
};

} // namespace

TEST_CASE("An actor hears what its state knows, and changes the state between two messages") {
    ManualTaskQueue* queue = nullptr;
    Listener listener(queue);
    auto& actor = *listener.actor;
    actor.post(Word{"early"});
    actor.become(&Listener::stateListening, std::string("hello"));
    actor.post(Word{"one"});
    actor.post(Unknown{});
    actor.post(Word{"stop"});
    actor.post(Word{"two"});
    CHECK(actor.call<int>(Question{}) == 0);
    queue->settle();
    // What stood behind "stop" still met the old state, and what a handler does after a change too.
    CHECK(listener.heard == "idle hello one stop two idle ");
    actor.post(Word{"late"});
    queue->settle();
    CHECK(listener.heard == "idle hello one stop two idle ");
    CHECK(actor.call<int>(Question{}) == 42);
    CHECK(actor.call<std::string>(Question{}).empty());

    actor.post(Word{"never"});
    actor.become(&Listener::stateListening, std::string("never"));
    listener.actor.reset();
    CHECK(listener.heard == "idle hello one stop two idle ");
}
