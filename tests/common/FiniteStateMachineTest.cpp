#include "common/events/FiniteStateMachine.h"

#include <catch2/catch.hpp>
#include <memory>
#include <string>
#include <vector>

namespace {

enum class State { Idle, Busy, Done };
enum class Event { Start, Text, Number, Pair, Payload, Nested, Unknown };

struct Owner final : common::FiniteStateMachineDelegate<Owner, State, Event> {
    using Texts = std::vector<std::string>;

    Owner() {
        machine.addTransition(State::Idle, Event::Start, &Owner::start);
        machine.addTransition(State::Idle, Event::Text, &Owner::onText);
        machine.addTransition(State::Idle, Event::Number, &Owner::onNumber);
        machine.addTransition(State::Idle, Event::Pair, &Owner::onPair);
        machine.addTransition(State::Idle, Event::Payload, &Owner::onPayload);
        machine.addTransition(State::Idle, Event::Nested, &Owner::onNested);
        machine.setDelegate(this);
    }
    ~Owner() override { machine.setDelegate(nullptr); }

    void onStateChange(Machine*, const State& from, const State& to) override {
        log.push_back("change " + std::to_string(int(from)) + " " + std::to_string(int(to)));
    }
    void onWillDoEvent(Machine*, const State& state, const Event&) override {
        log.push_back("do in " + std::to_string(int(state)));
    }
    void onDropEvent(Machine*, const State& state, const Event&) override {
        log.push_back("drop in " + std::to_string(int(state)));
    }

    State start() { return State::Busy; }
    State onText(const std::string& text) {
        log.push_back(text);
        return State::Idle;
    }
    State onNumber(std::uint32_t number) {
        log.push_back(std::to_string(number));
        return State::Idle;
    }
    State onPair(std::string text, const std::wstring& wide) {
        log.push_back(text + std::to_string(wide.size()));
        return State::Idle;
    }
    State onPayload(std::unique_ptr<int> payload) {
        log.push_back(std::to_string(*payload));
        return State::Idle;
    }
    State onNested() {
        machine.raiseEvent(Event::Start);
        return State::Done;
    }

    Texts log;
    common::FiniteStateMachine<Owner, State, Event> machine{this};
};

using Texts = Owner::Texts;

} // namespace

TEST_CASE("an event runs the handler of the current state, or is dropped") {
    Owner owner;
    owner.machine.raiseEvent(Event::Unknown);
    CHECK(owner.log == Texts{"drop in 0"});
    owner.machine.raiseEvent(Event::Start);
    CHECK(owner.machine.state() == State::Busy);
    owner.machine.raiseEvent(Event::Start);
    CHECK(owner.log == Texts{"drop in 0", "do in 0", "change 0 1", "drop in 1"});
}

TEST_CASE("arguments reach the handler that takes them") {
    Owner owner;
    const std::string text = "text";
    std::string changeable = "changeable";
    owner.machine.raiseEvent(Event::Text, "literal");
    owner.machine.raiseEvent(Event::Text, text);
    owner.machine.raiseEvent(Event::Text, changeable);
    owner.machine.raiseEvent(Event::Text, changeable.c_str());
    owner.machine.raiseEvent<std::uint32_t>(Event::Number, 5);
    owner.machine.raiseEvent(Event::Pair, "pair", L"wide");
    owner.machine.raiseEvent(Event::Payload, std::make_unique<int>(7));

    Texts arguments;
    for (const auto& line : owner.log) {
        if (line != "do in 0") arguments.push_back(line);
    }
    CHECK(arguments == Texts{"literal", "text", "changeable", "changeable", "5", "pair4", "7"});
    CHECK(changeable == "changeable");
}

TEST_CASE("other arguments than the handler's drop the event") {
    Owner owner;
    owner.machine.raiseEvent(Event::Text);
    owner.machine.raiseEvent(Event::Text, 5);
    owner.machine.raiseEvent(Event::Text, "one", "too many");
    owner.machine.raiseEvent(Event::Start, "unexpected");
    CHECK(owner.log == Texts(4, "drop in 0"));
}

TEST_CASE("a handler may raise an event, and its own result wins") {
    Owner owner;
    owner.machine.raiseEvent(Event::Nested);
    CHECK(owner.log == Texts{"do in 0", "do in 0", "change 0 1", "change 1 2"});
}
