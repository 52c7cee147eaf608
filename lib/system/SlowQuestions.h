#pragma once

#include <functional>
#include <future>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <thread>
#include <utility>

namespace common {

// Questions to drives that may not answer. Each has a thread that waits for it, if need be for ever: nobody
// else does, and nobody asks the same again meanwhile.
template <typename Answer>
class SlowQuestions {
public:
    // Answered at once, with what stands in for the answer, while the one about the same thing is still open.
    std::future<Answer> ask(const std::wstring& about, Answer otherwise, std::function<Answer()> question) {
        auto answer = std::make_shared<std::promise<Answer>>();
        auto future = answer->get_future();
        {
            const std::lock_guard lock(_state->mutex);
            if (!_state->open.insert(about).second) {
                answer->set_value(std::move(otherwise));
                return future;
            }
        }
        std::thread([state = _state, answer = std::move(answer), about, question = std::move(question)] {
            auto said = question();
            {
                const std::lock_guard lock(state->mutex);
                state->open.erase(about);
            }
            answer->set_value(std::move(said));
        }).detach();
        return future;
    }

private:
    struct State {
        std::mutex mutex;
        std::set<std::wstring> open;
    };
    // Shared with the threads, which may outlive this.
    const std::shared_ptr<State> _state = std::make_shared<State>();
};

} // namespace common
