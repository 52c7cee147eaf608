#pragma once

#include <functional>
#include <set>
#include <vector>

#include "Json.h"
#include "Request.h"

// The technician's page, which may be open in several browser windows or in none. What happens is told to all
// of them, as JSON objects with a member "event":
//
//     page.tell({{"event", "chat"}, {"session", 3}, {"text", text}});
//
// The page's side of it is page/service.js; commands come the other way, see Commands.h.
class Page {
public:
    void tell(const Json& event);
    // Spares the work for an event that nobody would see.
    bool isOpen() const { return !_windows.empty(); }
    std::size_t windows() const { return _windows.size(); }

    // Tells a window that opens how things stand by then. Greetings come in the order of their registration,
    // before any event.
    using Greeting = std::function<void(const std::function<void(const Json& event)>& tell)>;
    void greet(Greeting greeting) { _greetings.push_back(std::move(greeting)); }
    // Called when the first window opens, and when the last one has closed.
    void onOpen(std::function<void(bool isOpen)> listener) { _listeners.push_back(std::move(listener)); }

    // Serves the events to a window until it closes.
    void serveEvents(std::shared_ptr<ClientStream> stream, const Request::Header& upgrade, Yield yield);
    // Keeps the link of somebody who looks at a thing, and calls the listener when it opens and when it ends,
    // however it ends.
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
