#pragma once

#include <condition_variable>
#include <mutex>
#include <optional>
#include <string>

#include "platform/desktop/ScreenEvents.h"

namespace platform {

// The clipboard text that all programs on the screen share. A thread watches the clipboard, and fetches each
// new text at once.
class SharedClipboard {
public:
    struct Content {
        // Increases with each change, even before the text arrives.
        std::uint32_t sequenceNumber = 1;
        // The owner has not answered yet.
        bool isAwaited = true;
        // UTF-8. Empty while the clipboard contains something other than text.
        std::optional<std::string> text;
    };

    // Throws std::runtime_error when there is no screen.
    SharedClipboard();

    Content content() const;
    std::uint32_t sequenceNumber() const;
    // Waits for the text of this change. Gives up after a newer change, or after half a minute.
    std::optional<std::string> waitForText(std::uint32_t sequenceNumber) const;
    // Other programs can read the text from this process until another program copies something.
    void setText(std::string text);

private:
    // These run on the thread of the events.
    void onEvent(const xcb_generic_event_t& event);
    void fetch(xcb_timestamp_t time);
    bool offersText() const;
    void onAnswer(const xcb_selection_notify_event_t& answer);
    void onProperty(const xcb_property_notify_event_t& change);
    void onRequest(const xcb_selection_request_event_t& request) const;
    // Reads the answer and deletes it at the X server, which asks the owner for the next part of a long text.
    std::string takeAnswer(xcb_atom_t& type) const;
    std::string own() const;
    // The owner has answered.
    void arrive(std::optional<std::string> text);

    xcb_atom_t atom(const char* name) const;
    xcb_window_t createWindow() const;

    mutable std::mutex _mutex;
    mutable std::condition_variable _changed;
    Content _content;
    // The text that this process has copied last. Other programs may still ask for it.
    std::string _own;

    ScreenEvents _events;
    const xcb_atom_t _clipboard = atom("CLIPBOARD");
    const xcb_atom_t _utf8 = atom("UTF8_STRING");
    const xcb_atom_t _targets = atom("TARGETS");
    const xcb_atom_t _incremental = atom("INCR");
    // Marks this process as the owner of the clipboard.
    const xcb_window_t _window = createWindow();
    // Receives one text. It is replaced for each new one, so that a late answer is lost.
    xcb_window_t _receiver = XCB_NONE;
    std::optional<std::string> _pieces;
    std::uint8_t _ownerChanged = 0;
};

} // namespace platform
