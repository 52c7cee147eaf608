#include "ui/SentLines.h"

#include <algorithm>

#include "text/Random.h"

namespace solvane::ui {
namespace {

using helper::ApplicationType;

// A service that has just come tells the chat so far. What is in it has not been lost.
constexpr std::int64_t patienceMs = 5000;

void tell(interprocess::IIpcController& ipcController, const interprocess::ipcmessages::ChatMessage& line) {
    ipcController.send(ApplicationType::Attended, persistence::json_serialize(line));
}

} // namespace

SentLines::SentLines(interprocess::IIpcController& ipcController, common::ITaskQueue& queue)
    : _ipcController(ipcController), _queue(queue) {}

void SentLines::send(const std::string& text) {
    tell(_ipcController, _lines->emplace_back(interprocess::ipcmessages::ChatMessage{
                             0, common::util::generateUuid(), {}, {text}, true, false}));
}

void SentLines::onReturned(const std::string& text) {
    const auto line = std::find_if(_lines->begin(), _lines->end(),
                                   [&](const auto& each) { return each.message.value == text; });
    if (line != _lines->end()) _lines->erase(line);
}

void SentLines::onServiceConnected() {
    if (_lines->empty()) return;
    _queue.push(
        [&ipcController = _ipcController, lines = std::weak_ptr(_lines)](bool&, std::uint32_t) {
            const auto unreturned = lines.lock();
            if (!unreturned) return;
            for (auto& line : *unreturned) {
                line.history = true;
                tell(ipcController, line);
            }
        },
        patienceMs);
}

} // namespace solvane::ui
