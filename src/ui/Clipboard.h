#pragma once

#include <cstdint>
#include <future>
#include <memory>
#include <optional>
#include <string>

#include "common/events/Delegate.h"
#include "common/logging/Logger.h"
#include "common/tasks/ITaskQueue.h"

namespace solvane::ui {

class IClipboardDelegate {
public:
    virtual ~IClipboardDelegate() = default;

    // The customer has copied the text after this time, by GetTickCount64. A slow program hands it over
    // later.
    virtual void onClipboardTextChanged(const std::string& text, std::int64_t copiedAfter) = 0;
    // Asked just before the technician's text is written to the clipboard.
    virtual bool isTextWelcome() const = 0;
};

// Keeps the text on the customer's clipboard the same as on the technician's, while this is switched on.
// Other contents are neither read nor written. Main thread only.
class Clipboard final : public common::Delegate<IClipboardDelegate> {
public:
    explicit Clipboard(std::unique_ptr<common::ITaskQueue> queue);
    ~Clipboard() override;

    // A text that is there already is not reported. Switching off clears the clipboard if the technician's
    // text is still there.
    void enableSync(bool enable);
    // False when the text could not be written.
    bool setText(const std::string& text);
    // To be called when the clipboard may have changed, or the user's screen has been locked or unlocked.
    void look();

private:
    struct Copy {
        std::string text;
        std::int64_t copiedAfter = 0;
        std::uint64_t sequenceNumber = 0;
    };

    static Copy read(std::int64_t copiedAfter);
    bool give(const std::string& text);
    bool write(const std::string& text);
    // Takes the present content for known.
    void skip();
    void poll();
    void report(const Copy& copy);

    common::Logger _logger{"Clipboard"};
    const std::unique_ptr<common::ITaskQueue> _queue;
    bool _isSyncEnabled = false;
    // The technician's text that has come while the screen was locked.
    std::optional<std::string> _waiting;
    // The clipboard's number after the last known change.
    std::uint64_t _lastSequenceNumber = 0;
    // When look() was last called, and when it was called for the text that is still to be read.
    std::int64_t _looked = 0;
    std::optional<std::int64_t> _unread;
    // Reads on a thread of its own, since the program that has the text may be slow.
    std::future<Copy> _reading;
    std::int64_t _syncedSince = 0;
    // The clipboard's number after the last text was written here.
    std::optional<std::uint64_t> _writtenNumber;
};

} // namespace solvane::ui
