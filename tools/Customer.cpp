// Plays the customer of a session, in front of the client's windows on the machine of MACHINE_DIR:
//
//     customer look                   shows all events so far, one on each line
//     customer wait TEXT [SECONDS]    waits until a line has the text. Fails after 30 seconds, or the given time.
//     customer follow                 shows all events as they come
//     customer say Hello!             or another command: see tests/played-windows/PlayedCustomer.h
//     customer --tray COMMAND         the same for the tray icon of an agent: see PlayedTray.h there

#include <chrono>
#include <condition_variable>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "common/logging/Logger.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "qt-platform/QtCorePlatform.h"

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

constexpr char everything[] = "all\n";

class UserInterface {
public:
    // The windows' process is not part of the client's installation, and neither is this program. So there is
    // no check.
    UserInterface(QtCorePlatform& platform, const std::string& name)
        : _socket(platform.createLocalSocket([](DWORD) { return std::string(); })) {
        _socket->setMessageHandler([this](std::string text) {
            const std::lock_guard lock(_mutex);
            _texts.push_back(std::move(text));
            _arrival.notify_one();
        });
        _socket->connectSocket(name);
    }

    void tell(const std::string& command) { _socket->writeData(command); }

    std::optional<std::string> next(Clock::time_point end) {
        std::unique_lock lock(_mutex);
        if (!_arrival.wait_until(lock, end, [this] { return !_texts.empty(); })) return std::nullopt;
        auto text = std::move(_texts.front());
        _texts.pop_front();
        return text;
    }

    // The answer also proves that all earlier commands were carried out.
    std::optional<std::string> look(Clock::time_point end) {
        tell("look");
        while (const auto text = next(end)) {
            if (text->rfind(everything, 0) == 0) return text->substr(sizeof(everything) - 1);
        }
        return std::nullopt;
    }

private:
    std::mutex _mutex;
    std::condition_variable _arrival;
    std::deque<std::string> _texts;
    QtOwned<ILocalSocket> _socket;
};

void print(const std::string& text) {
    if (!text.empty()) std::puts(text.c_str());
    std::fflush(stdout);
}

int waitFor(UserInterface& ui, const std::string& wanted, std::chrono::seconds limit) {
    const auto end = Clock::now() + limit;
    while (Clock::now() < end) {
        // Another process with windows may take the place of this one, so look again each second.
        const auto nextLook = std::min(end, Clock::now() + 1s);
        auto seen = ui.look(nextLook);
        while (seen && seen->find(wanted) == std::string::npos) seen = ui.next(nextLook);
        if (seen) return 0;
    }
    std::fprintf(stderr, "'%s' is not to be seen.\n", wanted.c_str());
    return 1;
}

int follow(UserInterface& ui) {
    print(ui.look(Clock::time_point::max()).value_or(""));
    // A process that does not answer has ended, and its machine may have restarted.
    for (bool isAsked = false;;) {
        const auto line = ui.next(Clock::now() + 3s);
        if (line) {
            isAsked = false;
            if (line->rfind(everything, 0) != 0) print(*line);
        } else if (std::exchange(isAsked, true)) {
            return 0;
        } else {
            ui.tell("look");
        }
    }
}

int act(UserInterface& ui, const std::string& command) {
    if (command != "look") ui.tell(command);
    // A process that is ending does not answer, but the next one does.
    std::optional<std::string> seen;
    for (int i = 0; i < 30 && !seen; ++i) seen = ui.look(Clock::now() + 1s);
    if (!seen) {
        std::fputs("The customer has no user interface.\n", stderr);
        return 1;
    }
    if (command == "look") print(*seen);
    return 0;
}

} // namespace

int main(int count, char** arguments) {
    const bool isTray = count > 1 && std::string_view(arguments[1]) == "--tray";
    if (isTray) {
        ++arguments;
        --count;
    }
    if (count < 2) {
        std::fputs("usage: customer [--tray] look | wait TEXT [SECONDS] | follow | COMMAND\n", stderr);
        return 2;
    }
    const auto scheduler = common::TaskSchedulerWin::create(std::make_unique<common::Logger>("TaskScheduler"),
                                                            std::chrono::milliseconds(10));
    QtCorePlatform platform(scheduler.get(), nullptr, arguments[0]);
    UserInterface ui(platform, isTray ? "tray" : "customer");

    std::string command = arguments[1];
    if (command == "wait" && count > 2)
        return waitFor(ui, arguments[2], std::chrono::seconds(count > 3 ? std::atoi(arguments[3]) : 30));
    if (command == "follow") return follow(ui);
    for (int i = 2; i < count; ++i) command += std::string(" ") + arguments[i];
    return act(ui, command);
}
