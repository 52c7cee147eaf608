#include "remote-control/CapturerMaker.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace rc {

void CapturerMaker::make(bool useFallback, Receiver receiver) {
    _making = std::async(std::launch::async, [this, useFallback, receiver = std::move(receiver)] {
        auto result = ResultCode::Success;
        // A task must be copyable, and a capturer is not.
        const auto made = std::make_shared<std::unique_ptr<IScreenCapturer>>(
            _factory(useFallback, [&result](ResultCode code) { result = code; }));
        _queue.push([made, result, receiver] { receiver(std::move(*made), result); });
    });
}

void CapturerMaker::end(std::unique_ptr<IScreenCapturer> capturer) {
    static std::vector<std::future<void>> ends;
    ends.erase(std::remove_if(ends.begin(), ends.end(),
                              [](const auto& end) {
                                  return end.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
                              }),
               ends.end());
    ends.push_back(
        std::async(std::launch::async, [capturer = std::move(capturer)]() mutable { capturer = nullptr; }));
}

} // namespace rc
