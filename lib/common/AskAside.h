#pragma once

#include <future>
#include <thread>
#include <utility>

namespace common {

// Asks on a thread of its own what may take for ever, such as a question to a drive in the network. The
// caller decides how long to wait for the answer.
template <typename Question>
auto askAside(Question question) {
    std::packaged_task<decltype(question())()> task(std::move(question));
    auto answer = task.get_future();
    std::thread(std::move(task)).detach();
    return answer;
}

} // namespace common
