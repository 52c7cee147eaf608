#pragma once

#include <functional>
#include <set>
#include <vector>

#include "Json.h"
#include "Request.h"

// The technician's page. Any number of browser windows can show it. Each event is sent to all windows, as a
// JSON object with a member "event":
//
//     page.tell({{"event", "chat"}, {"session", 3}, {"text", text}});
//
// In the browser, page/service.js receives the events and sends commands, see Commands.h.
class Page {
public:
    void tell(const Json& event);
    // Check this first when an event takes work to make.
    bool isOpen() const { return !_windows.empty(); }
    std::size_t windows() const { return _windows.size(); }

    // Sends the present state to a new window, before any event. Greetings are called in the order of their
    // registration.
    using Greeting = std::function<void(const std::function<void(const Json& event)>& tell)>;
    void greet(Greeting greeting) { _greetings.push_back(std::move(greeting)); }
    // The listener is called when the first window opens and when the last one closes.
    void onOpen(std::function<void(bool isOpen)> listener) { _listeners.push_back(std::move(listener)); }

    // Sends events to a window until it closes.
    void serveEvents(std::shared_ptr<ClientStream> stream, const Request::Header& upgrade, Yield yield);
    // Serves a link that a window keeps open while it shows something. The listener is called at the start
    // and at the end of the link.
    void serveViewer(std::shared_ptr<ClientStream> stream, const Request::Header& upgrade, Yield yield,
                     const std::function<void(bool isLooking)>& listener);
    void close();

private:
    class Window;
    class Viewer;

    std::set<Window*> _windows;
    std::set<Viewer*> _viewers;
    std::vector<Greeting> _greetings;
    std::vector<std::function<void(bool)>> _listeners;
};
