#include "crashpad.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <mutex>
#include <thread>

#include "platform/crash/CrashSignals.h"
#include "platform/state/Database.h"
#include "platform/system/Launch.h"
#include "text/Text.h"
#include "winerror.h"

namespace {

using namespace std::chrono_literals;
using std::chrono::steady_clock;

// How to start the handler. All users of the computer can read a command line. So the server's address, which
// contains a secret, and the data of the session go through the socket.
struct Command {
    std::vector<std::wstring> arguments;
    std::string introduction;
    bool restartable = false;
};

// Waits until the other side has sent something or has closed. Returns false at the time limit.
bool waitFor(int socket, short events, std::chrono::milliseconds limit) {
    pollfd state{socket, events, 0};
    return poll(&state, 1, static_cast<int>(limit.count())) > 0;
}

// Keeps one handler for this process, and replaces it when it dies.
class HandlerKeeper {
public:
    bool start(Command command) {
        const std::lock_guard lock(_mutex);
        _command = std::move(command);
        if (!launch()) return false;
        if (!_isKept && _command.restartable) std::thread([this] { keep(); }).detach();
        _isKept = _isKept || _command.restartable;
        return true;
    }

    // Does not take the answer out of the socket: a crash at this moment must be able to tell the two answers
    // apart.
    bool waitForStart(std::chrono::milliseconds limit) const {
        char answer = 0;
        return waitFor(_socket, POLLIN, limit) && recv(_socket, &answer, 1, MSG_PEEK | MSG_DONTWAIT) == 1;
    }

private:
    bool launch() {
        int ends[2];
        if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends) != 0) return false;
        const int own = ends[0], handlers = ends[1];
        std::shared_ptr<platform::HostProcess> process;
        const auto error = platform::database::errorCodeOf([&] {
            platform::Launch what{_command.arguments, platform::processIdentity()};
            what.isDetached = true;
            what.input = handlers;
            return platform::launch(what, process);
        });
        close(handlers);
        const auto& text = _command.introduction;
        const bool started = error == ERROR_SUCCESS && send(own, text.data(), text.size(), MSG_NOSIGNAL) ==
                                                           static_cast<ssize_t>(text.size());
        if (started) take(own, static_cast<pid_t>(process->id()));
        close(own);
        return started;
    }

    // The socket keeps its number, since a crash may use it at any moment.
    void take(int socket, pid_t handler) {
        if (_socket < 0) {
            _socket = fcntl(socket, F_DUPFD_CLOEXEC, 0);
        } else {
            // The former handler ends when its socket is shut down.
            shutdown(_socket, SHUT_RDWR);
            dup3(socket, _socket, O_CLOEXEC);
        }
        platform::tellCrashesTo(_socket, handler);
    }

    void keep() {
        for (std::chrono::seconds pause = 0s;;) {
            const auto start = steady_clock::now();
            while (!waitFor(_socket, 0, 1h)) {
            }
            // Wait longer each time a handler dies soon after its start.
            pause = steady_clock::now() - start > 1min ? 0s
                                                       : std::clamp<std::chrono::seconds>(pause * 2, 1s, 60s);
            std::this_thread::sleep_for(pause);
            const std::lock_guard lock(_mutex);
            // Another call may have started a new handler meanwhile.
            if (waitFor(_socket, 0, 0s)) launch();
        }
    }

    std::mutex _mutex;
    Command _command;
    // Never closed after it was opened.
    std::atomic<int> _socket = -1;
    bool _isKept = false;
};

// Never destroyed, since a crash can happen until the process ends.
HandlerKeeper& keeper() {
    static auto& instance = *new HandlerKeeper();
    return instance;
}

} // namespace

namespace crashpad {

bool CrashpadClient::StartHandler(const std::filesystem::path& handler, const std::filesystem::path& database,
                                  const std::filesystem::path&, const std::string& url,
                                  const std::map<std::string, std::string>& annotations,
                                  const std::vector<std::string>& arguments, bool restartable,
                                  bool asynchronousStart) {
    Command command{{}, url, restartable};
    const auto add = [&](const std::string& argument) {
        command.arguments.push_back(text::toWide(argument));
    };
    add(handler);
    add("--database=" + database.string());
    for (const auto& [name, value] : annotations) command.introduction += '\0' + name + '=' + value;
    for (const auto& argument : arguments) add(argument);
    return keeper().start(std::move(command)) && (asynchronousStart || WaitForHandlerStart(10'000));
}

bool CrashpadClient::WaitForHandlerStart(unsigned int timeoutMs) {
    return keeper().waitForStart(std::chrono::milliseconds(timeoutMs));
}

} // namespace crashpad
