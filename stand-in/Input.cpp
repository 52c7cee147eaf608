#include "Input.h"

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include <system_error>

Input::Input(std::function<void(std::string)> take, std::function<void()> end)
    : _take(std::move(take)), _end(std::move(end)) {
    if (::pipe2(_stop, O_CLOEXEC) != 0) throw std::system_error(errno, std::generic_category());
    _thread = std::thread(&Input::run, this);
}

Input::~Input() {
    ::close(_stop[1]);
    _thread.join();
    ::close(_stop[0]);
}

void Input::run() {
    std::string text;
    for (;;) {
        pollfd files[] = {{STDIN_FILENO, POLLIN, 0}, {_stop[0], POLLIN, 0}};
        if (::poll(files, 2, -1) < 0 && errno != EINTR) return;
        if (files[1].revents) return;
        if (!files[0].revents) continue;

        char piece[4096];
        const auto size = ::read(STDIN_FILENO, piece, sizeof(piece));
        if (size < 0 && errno == EINTR) continue;
        if (size <= 0) return _end();
        text.append(piece, static_cast<std::size_t>(size));
        for (std::size_t end; (end = text.find('\n')) != std::string::npos; text.erase(0, end + 1)) {
            if (end > 0) _take(text.substr(0, end));
        }
    }
}
