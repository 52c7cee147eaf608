#include "ui/Clipboard.h"

#include <chrono>
#include <cstring>
#include <thread>
#include <utility>

#include "common/AskAside.h"
#include "screen/input/InputDesktop.h"
#include "text/Text.h"
#include "windows.h"

namespace solvane::ui {
namespace {

constexpr std::int64_t pollMs = 100;
// Windows may tell of a change a little before it can be seen.
constexpr std::int64_t lookMs = 1000;
// For a minute. Windows gives a slow program half of that.
constexpr int mostTries = 600;

std::int64_t now() {
    return static_cast<std::int64_t>(GetTickCount64());
}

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
    _waiting.reset();
    _logger.debug("Clipboard sync state changed. Prev State%s Actual State: %s", toString(wasEnabled),
                  toString(enable));
    if (enable) {
        _syncedSince = now();
        skip();
    }
    // A text that the customer has copied since then stays.
    if (!enable && wasEnabled && _writtenNumber == GetClipboardSequenceNumber()) {
        _logger.debug("Clipboard sync turned off. Set clipboard empty.");
        write({});
    }
}

void Clipboard::skip() {
    _lastSequenceNumber = GetClipboardSequenceNumber();
    _unread.reset();
}

void Clipboard::look() {
    _looked = now();
    if (!_isSyncEnabled || _queue->hasTasks()) return;
    _queue->push(
        [this](bool& runAgain, std::uint32_t) {
            poll();
            runAgain = _isSyncEnabled && (_reading.valid() || now() - _looked < lookMs);
        },
        pollMs);
}

void Clipboard::poll() {
    if (!_isSyncEnabled) return;
    if (_waiting && isDesktopThere()) give(*std::exchange(_waiting, std::nullopt));
    if (_reading.valid() && _reading.wait_for(std::chrono::seconds(0)) == std::future_status::ready)
        report(_reading.get());
    const std::uint64_t number = GetClipboardSequenceNumber();
    // Behind a locked screen, the clipboard may have the text of another user.
    if (std::exchange(_lastSequenceNumber, number) != number && isDesktopThere()) _unread = _looked;
    if (!_unread || _reading.valid()) return;
    _logger.debug("Text changed on clipboard.");
    _reading = common::askAside([copiedAfter = *_unread] { return read(copiedAfter); });
    _unread.reset();
}

void Clipboard::report(const Copy& copy) {
    // Some programs write their text only when it is read, which changes the clipboard's number once more.
    if (!copy.text.empty() && copy.sequenceNumber >= _lastSequenceNumber) {
        _lastSequenceNumber = copy.sequenceNumber;
        _unread.reset();
    }
    const bool isWanted = copy.copiedAfter >= _syncedSince && copy.sequenceNumber != _writtenNumber;
    if (hasDelegate() && !copy.text.empty() && isWanted)
        delegate()->onClipboardTextChanged(copy.text, copy.copiedAfter);
}

bool Clipboard::setText(const std::string& text) {
    if (!_isSyncEnabled) {
        _logger.warning("Cant set text to clipboard, sync turned off.");
        return false;
    }
    const bool isThere = isDesktopThere();
    _waiting = isThere ? std::nullopt : std::optional(text);
    return isThere && give(text);
}

bool Clipboard::give(const std::string& text) {
    return hasDelegate() && delegate()->isTextWelcome() && write(text);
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
    // The technician's own text is not reported back.
    skip();
    _writtenNumber = _lastSequenceNumber;
    return isWritten;
}

Clipboard::Copy Clipboard::read(std::int64_t copiedAfter) {
    if (!IsClipboardFormatAvailable(CF_UNICODETEXT)) return {};
    // Another program may have the clipboard open while it waits for the text of a slow one.
    for (int tries = 0; !OpenClipboard(nullptr); ++tries) {
        if (tries == mostTries) return {};
        std::this_thread::sleep_for(std::chrono::milliseconds(pollMs));
    }
    Copy copy{{}, copiedAfter};
    const auto memory = GetClipboardData(CF_UNICODETEXT);
    if (const void* const characters = memory ? GlobalLock(memory) : nullptr) {
        copy.text = text::toUtf8(text::fromUtf16(static_cast<const char16_t*>(characters)));
        GlobalUnlock(memory);
    }
    // On closing, Windows may add the text in other formats, which changes the number.
    CloseClipboard();
    copy.sequenceNumber = GetClipboardSequenceNumber();
    return copy;
}

} // namespace solvane::ui
