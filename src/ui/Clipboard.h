#pragma once

#include <cstdint>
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

    virtual void onClipboardTextChanged(const std::string& text) = 0;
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
    // False when the text is not on the clipboard.
    bool setText(const std::string& text);
    std::string getText() const;

private:
    bool write(const std::string& text);
    void poll();

    common::Logger _logger{"Clipboard"};
    const std::unique_ptr<common::ITaskQueue> _queue;
    bool _isSyncEnabled = false;
    // Of the last change that was made or reported here.
    std::uint64_t _lastSequenceNumber = 0;
    // Of the last one that was made.
    std::optional<std::uint64_t> _writtenNumber;
};

} // namespace solvane::ui
