#pragma once

#include <chrono>
#include <functional>
#include <future>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <system_error>
#include <thread>
#include <utility>

namespace common {

// Questions to drives, folders and files that may not answer: others can keep them. Each has a thread that
// waits for it, if need be for ever: nobody else does, and nobody asks the same again meanwhile.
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
        try {
            std::thread([state = _state, answer, about, question = std::move(question)] {
                auto said = question();
                state->close(about);
                answer->set_value(std::move(said));
            }).detach();
        } catch (const std::system_error&) {
            // There are too many threads.
            _state->close(about);
            answer->set_value(std::move(otherwise));
        }
        return future;
    }
    // For who waits no longer than that.
    Answer get(const std::wstring& about, Answer otherwise, std::function<Answer()> question,
               std::chrono::milliseconds longest) {
        auto answer = ask(about, otherwise, std::move(question));
        return answer.wait_for(longest) == std::future_status::ready ? answer.get() : otherwise;
    }

private:
    struct State {
        void close(const std::wstring& about) {
            const std::lock_guard lock(mutex);
            open.erase(about);
        }

        std::mutex mutex;
        std::set<std::wstring> open;
    };
    // Shared with the threads, which may outlive this.
    const std::shared_ptr<State> _state = std::make_shared<State>();
};

} // namespace common
