#include "Page.h"

#include "Socket.h"

// A window that takes nothing any more, such as one of a sleeping computer, is let go; it comes back by
// itself.
constexpr std::size_t longestQueue = 10'000;

class Page::Window : public Socket {
public:
    Window(Page& page, std::shared_ptr<ClientStream> stream) : Socket(std::move(stream)), _page(page) {}
    ~Window() override { _page._windows.erase(this); }

    void run(const Request::Header& upgrade, Yield yield) {
        accept(upgrade, yield);
        for (const auto& greeting : _page._greetings) {
            greeting([this](const Json& event) { send({event.text()}); });
        }
        _page._windows.insert(this);
        if (_page._windows.size() == 1) announce(true);
        while (receive(yield)) continue;
        _page._windows.erase(this);
        if (_page._windows.empty()) announce(false);
    }

private:
    void announce(bool isOpen) const {
        for (const auto& listener : _page._listeners) listener(isOpen);
    }

    Page& _page;
};

class Page::Viewer : public Socket {
public:
    Viewer(Page& page, std::shared_ptr<ClientStream> stream) : Socket(std::move(stream)), _page(page) {
        _page._viewers.insert(this);
    }
    ~Viewer() override { _page._viewers.erase(this); }

    void run(const Request::Header& upgrade, Yield yield, const std::function<void(bool)>& listener) {
        accept(upgrade, yield);
        listener(true);
        while (receive(yield)) continue;
        listener(false);
    }

private:
    Page& _page;
};

void Page::tell(const Json& event) {
    for (auto* const window : _windows) {
        if (window->waiting() < longestQueue) {
            window->send({event.text()});
        } else {
            window->cut();
        }
    }
}

void Page::serveEvents(std::shared_ptr<ClientStream> stream, const Request::Header& upgrade, Yield yield) {
    std::make_shared<Window>(*this, std::move(stream))->run(upgrade, yield);
}

void Page::serveViewer(std::shared_ptr<ClientStream> stream, const Request::Header& upgrade, Yield yield,
                       const std::function<void(bool)>& listener) {
    std::make_shared<Viewer>(*this, std::move(stream))->run(upgrade, yield, listener);
}

void Page::close() {
    for (auto* const viewer : _viewers) viewer->close();
    for (auto* const window : _windows) window->close();
}
