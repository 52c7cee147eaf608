#include "ui/Clipboard.h"

#include <cstring>
#include <utility>

#include "text/Text.h"
#include "windows.h"

namespace solvane::ui {
namespace {

constexpr std::int64_t pollMs = 100;

const char* toString(bool value) {
    return value ? "true" : "false";
}

} // namespace

Clipboard::Clipboard(std::unique_ptr<common::ITaskQueue> queue) : _queue(std::move(queue)) {}

Clipboard::~Clipboard() {
    _logger.info("Destoy Clipboard handler.");
    if (_queue->hasTasks()) _queue->finish([] {}, true);
}

void Clipboard::enableSync(bool enable) {
    const bool wasEnabled = std::exchange(_isSyncEnabled, enable);
    _logger.debug("Clipboard sync state changed. Prev State%s Actual State: %s", toString(wasEnabled),
                  toString(enable));
    if (enable) _lastSequenceNumber = GetClipboardSequenceNumber();
    if (enable && !_queue->hasTasks()) {
        _logger.debug("Clipboard sync turned on. Add repeating task.");
        _queue->push(
            [this](bool& runAgain, std::uint32_t) {
                poll();
                // Nobody has to wake up for nothing.
                runAgain = _isSyncEnabled;
            },
            pollMs);
    }
    // What the customer has cut or copied since is theirs.
    if (!enable && wasEnabled && _writtenNumber == GetClipboardSequenceNumber()) {
        _logger.debug("Clipboard sync turned off. Set clipboard empty.");
        write({});
    }
}

void Clipboard::poll() {
    if (!_isSyncEnabled) return;
    // Asked for first: a copy that is made while this one is read has a number of its own.
    const std::uint64_t number = GetClipboardSequenceNumber();
    if (number == _lastSequenceNumber) return;
    _lastSequenceNumber = number;
    _logger.debug("Text changed on clipboard.");
    const auto text = getText();
    if (hasDelegate() && !text.empty()) delegate()->onClipboardTextChanged(text);
}

bool Clipboard::setText(const std::string& text) {
    if (!_isSyncEnabled) {
        _logger.warning("Cant set text to clipboard, sync turned off.");
        return false;
    }
    return write(text);
}

bool Clipboard::write(const std::string& text) {
    _logger.debug("Set new text to clipboard.");
    if (!OpenClipboard(nullptr)) return false;
    const auto utf16 = text::toUtf16(text::toWide(text));
    const auto size = (utf16.size() + 1) * sizeof(char16_t);
    const auto memory = GlobalAlloc(GMEM_MOVEABLE, size);
    bool isWritten = false;
    if (void* const characters = memory ? GlobalLock(memory) : nullptr) {
        std::memcpy(characters, utf16.c_str(), size);
        GlobalUnlock(memory);
        isWritten = EmptyClipboard() && SetClipboardData(CF_UNICODETEXT, memory);
    }
    if (!isWritten) GlobalFree(memory);
    CloseClipboard();
    // What was written here is not reported back.
    _writtenNumber = _lastSequenceNumber = GetClipboardSequenceNumber();
    return isWritten;
}

std::string Clipboard::getText() const {
    if (!IsClipboardFormatAvailable(CF_UNICODETEXT) || !OpenClipboard(nullptr)) return {};
    std::string text;
    const auto memory = GetClipboardData(CF_UNICODETEXT);
    if (const void* const characters = memory ? GlobalLock(memory) : nullptr) {
        text = text::toUtf8(text::fromUtf16(static_cast<const char16_t*>(characters)));
        GlobalUnlock(memory);
    }
    CloseClipboard();
    return text;
}

} // namespace solvane::ui
