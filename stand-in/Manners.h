#pragma once

#include <chrono>
#include <optional>
#include <string>

#include "Network.h"

// How the service treats its clients. Commands change it while it runs; they themselves are always answered.
class Manners {
public:
    explicit Manners(const net::any_io_executor& executor) : _executor(executor), _speaks(executor) {}

    // Instead of the proper answer, also to requests for a link.
    struct Refusal {
        unsigned status;
        bool closes; // the connection; otherwise it stays open, as HTTP has it
    };
    std::optional<Refusal> refusal;
    // Before each answer.
    std::chrono::milliseconds delay{0};
    // Grows with each cut of the line. A file that is on its way breaks off.
    unsigned cuts = 0;
    // Links send back what they receive.
    bool echoes = false;
    // Members of a JSON object, in front of all that a session or an agent begins with.
    std::string parameters;

    // Nothing leaves for a client while it is silent, not even the answer to a ping.
    bool isSilent() const { return _isSilent; }
    void setSilent(bool silent) {
        _isSilent = silent;
        if (!silent) _speaks.release();
    }
    Condition& speaks() { return _speaks; }

    // Returns when it is time to answer; whether that took a while.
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
