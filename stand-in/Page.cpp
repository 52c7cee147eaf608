#include "Page.h"

#include "Socket.h"

// When so many events wait for a window, its link is closed. This happens when a computer is in standby. The
// window connects again by itself.
constexpr std::size_t longestQueue = 10'000;

namespace {

// Keeps an object in a list while its connection is served. The connection can outlive the page.
template <typename Guest>
class Listed {
public:
    Listed(std::set<Guest*>& list, Guest* guest) : _list(list), _guest(guest) { _list.insert(_guest); }
    ~Listed() { _list.erase(_guest); }
    Listed(const Listed&) = delete;
    Listed& operator=(const Listed&) = delete;

private:
    std::set<Guest*>& _list;
    Guest* const _guest;
};

} // namespace

class Page::Window : public Socket {
public:
    Window(Page& page, std::shared_ptr<ClientStream> stream) : Socket(std::move(stream)), _page(page) {}

    void run(const Request::Header& upgrade, Yield yield) {
        accept(upgrade, yield);
        for (const auto& greeting : _page._greetings) {
            greeting([this](const Json& event) { send({event.text()}); });
        }
        {
            const Listed listed(_page._windows, this);
            if (_page._windows.size() == 1) announce(true);
            while (receive(yield)) continue;
        }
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
    Viewer(Page& page, std::shared_ptr<ClientStream> stream) : Socket(std::move(stream)), _page(page) {}

    void run(const Request::Header& upgrade, Yield yield, const std::function<void(bool)>& listener) {
        const Listed listed(_page._viewers, this);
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
