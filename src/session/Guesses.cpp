#include "session/Guesses.h"

#include <algorithm>
#include <utility>

#include "common/params/Parameters.h"

namespace solvane::service {
namespace {

constexpr std::int64_t shortestPauseMs = 500;
constexpr int mostDoublings = 10;

} // namespace

void Guesses::take(std::function<void()> guess) {
    if (std::exchange(_next, std::move(guess))) return;
    const int guesses = _params.getInt(param::PasswordGuesses, 0);
    _params.setValue(param::PasswordGuesses, std::to_string(guesses + 1));
    _queue.push(
        [this] {
            if (const auto next = std::exchange(_next, nullptr)) next();
        },
        guesses ? shortestPauseMs << std::min(guesses, mostDoublings) : 0);
}

void Guesses::forgive() {
    _params.removeValue(param::PasswordGuesses);
}

} // namespace solvane::service
