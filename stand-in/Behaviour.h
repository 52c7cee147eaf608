#pragma once

#include <chrono>
#include <optional>
#include <string>

#include "Network.h"

// The way in which the servers treat their clients. Commands change it at any time. Commands themselves are
// always answered.
class Behaviour {
public:
    explicit Behaviour(const net::any_io_executor& executor) : _executor(executor), _speaks(executor) {}

    // Sent instead of the normal answer, also to requests for a link.
    struct Refusal {
        unsigned status;
        bool closes; // closes the connection after the answer
    };
    std::optional<Refusal> refusal;
    // The time before each answer.
    std::chrono::milliseconds delay{0};
    // Increases each time the command "cut" is given. Transfers then break off.
    unsigned cuts = 0;
    // Links send back the messages that they receive.
    bool echoes = false;
    // Extra members for the parameters of all sessions and agents, as JSON text.
    std::string parameters;

    // While this is true, clients get no data at all, not even the answer to a ping.
    bool isSilent() const { return _isSilent; }
    void setSilent(bool silent) {
        _isSilent = silent;
        if (!silent) _speaks.release();
    }
    Condition& speaks() { return _speaks; }

    // Waits until it is time to answer. Returns whether that took a while.
    bool pause(Yield yield) {
        const bool waits = _isSilent || delay.count() > 0;
        if (delay.count() > 0) {
            net::steady_timer(_executor, delay).async_wait(yield);
        }
        while (_isSilent) _speaks.wait(yield);
        return waits;
    }

private:
    const net::any_io_executor _executor;
    bool _isSilent = false;
    Condition _speaks;
};
