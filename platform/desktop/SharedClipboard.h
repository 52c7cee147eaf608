#pragma once

#include <condition_variable>
#include <mutex>
#include <optional>
#include <string>

#include "platform/desktop/ScreenEvents.h"

namespace platform {

// The text that all programs on the screen share. A thread follows the clipboard's owners and fetches each
// new text ahead of time.
class SharedClipboard {
public:
    struct Content {
        // Grows with each change, whenever its text arrives.
        std::uint32_t sequenceNumber = 1;
        // Its owner has not said yet what it is.
        bool isAwaited = true;
        // UTF-8. None while the clipboard holds something else, a picture for example.
        std::optional<std::string> text;
    };

    // Throws std::runtime_error when there is no screen.
    SharedClipboard();

    Content content() const;
    std::uint32_t sequenceNumber() const;
    // Waits for the text of that change, until there is a newer one, or its owner has had half a minute.
    std::optional<std::string> waitForText(std::uint32_t sequenceNumber) const;
    // Other programs get it from this one, until another takes over.
    void setText(std::string text);

private:
    // All on the thread of the events.
    void onEvent(const xcb_generic_event_t& event);
    void fetch(xcb_timestamp_t time);
    bool offersText() const;
    void onAnswer(const xcb_selection_notify_event_t& answer);
    void onProperty(const xcb_property_notify_event_t& change);
    void onRequest(const xcb_selection_request_event_t& request) const;
    // Reads the answer and takes it away, which asks for the next piece of a long one.
    std::string takeAnswer(xcb_atom_t& type) const;
    std::string own() const;
    // What the owner has answered.
    void arrive(std::optional<std::string> text);

    xcb_atom_t atom(const char* name) const;
    xcb_window_t createWindow() const;

    mutable std::mutex _mutex;
    mutable std::condition_variable _changed;
    Content _content;
    // What this process has copied last. Others may still ask for it.
    std::string _own;

    ScreenEvents _events;
    const xcb_atom_t _clipboard = atom("CLIPBOARD");
    const xcb_atom_t _utf8 = atom("UTF8_STRING");
    const xcb_atom_t _targets = atom("TARGETS");
    const xcb_atom_t _incremental = atom("INCR");
    // Stands for this process as an owner.
    const xcb_window_t _window = createWindow();
    // Receives one text. A program that is late with an older one finds its window gone.
    xcb_window_t _receiver = XCB_NONE;
    std::optional<std::string> _pieces;
    std::uint8_t _ownerChanged = 0;
};

} // namespace platform
