#include "session/Guesses.h"

#include <algorithm>
#include <utility>

#include "common/Clock.h"
#include "common/params/Parameters.h"

namespace solvane::service {
namespace {

constexpr std::int64_t shortestPauseMs = 500;
constexpr int mostDoublings = 10;
// A wrong password is forgotten after the longest pause.
constexpr std::int64_t memoryMs = shortestPauseMs << mostDoublings;

} // namespace

// The parameter holds a time, in units of memoryMs. Until then, the next password has to wait. Each password
// moves the time one unit on.
void Guesses::take(std::function<void()> guess) {
    if (std::exchange(_next, std::move(guess))) return;
    _isTaken = true;
    const auto now = static_cast<int>(common::util::getCurrentTimeMillis() / memoryMs);
    const int guesses = std::clamp(_params.getInt(param::PasswordGuesses, 0) - now, 0, mostDoublings);
    _params.setValue(param::PasswordGuesses, std::to_string(now + guesses + 1));
    _queue.push(
        [this] {
            if (const auto next = std::exchange(_next, nullptr)) next();
        },
        guesses ? shortestPauseMs << guesses : 0);
}

void Guesses::forgive() {
    if (!std::exchange(_isTaken, false)) return;
    _params.setValue(param::PasswordGuesses, std::to_string(_params.getInt(param::PasswordGuesses, 1) - 1));
}

} // namespace solvane::service
