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

    // The customer has copied it then, by GetTickCount64. Its program may hand it over much later.
    virtual void onClipboardTextChanged(const std::string& text, std::int64_t copiedAfter) = 0;
    // Whether the technician's text may come there, at the moment in which it would.
    virtual bool isTextWelcome() const = 0;
};

// Keeps the text of the customer's clipboard in step with the technician's, while the session wants it. Other
// contents are neither read nor written. Main thread only.
class Clipboard final : public common::Delegate<IClipboardDelegate> {
public:
    explicit Clipboard(std::unique_ptr<common::ITaskQueue> queue);
    ~Clipboard() override;

    // What is there already is not reported. Switching it off takes away what came from the
    // technician.
    void enableSync(bool enable);
    // False when the text is not on the clipboard, as while the customer's own is still being read.
    bool setText(const std::string& text);
    // Something may have changed: what is there, or whether the customer's screen is.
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
    // What is there by now.
    void skip();
    void poll();
    void report(const Copy& copy);

    common::Logger _logger{"Clipboard"};
    const std::unique_ptr<common::ITaskQueue> _queue;
    bool _isSyncEnabled = false;
    // Has come while the user's screen was closed.
    std::optional<std::string> _waiting;
    // Of the last change that was made or seen here.
    std::uint64_t _lastSequenceNumber = 0;
    // When somebody has last told of a change, and of the one that is still to be read.
    std::int64_t _looked = 0;
    std::optional<std::int64_t> _unread;
    // On a thread of its own, which may wait for the program that has the text.
    std::future<Copy> _reading;
    std::int64_t _syncedSince = 0;
    // Of the last one that was made.
    std::optional<std::uint64_t> _writtenNumber;
};

} // namespace solvane::ui
