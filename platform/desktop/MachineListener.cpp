#include "platform/desktop/MachineListener.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <exception>
#include <memory>
#include <thread>

#include "platform/desktop/Desktop.h"
#include "platform/desktop/MachineSocket.h"
#include "platform/system/Identity.h"
#include "wtsapi32.h"

namespace platform {
namespace {

// The process to which this state belongs. After a fork it is not valid.
std::atomic<pid_t> process = 0;
// Wakes the listener. Never closed, since a signal may use it at any time.
std::atomic<int> wakeUp = -1;
std::atomic<bool> isListening = false;
std::atomic<bool> isClosing = false;

void wakeListener() {
    const std::uint64_t one = 1;
    [[maybe_unused]] const auto written = write(wakeUp, &one, sizeof one);
}

// SIGTERM closes the windows.
void onTerminate(int signal) {
    const int error = errno;
    // A child process keeps this handler until it starts its program, but it has no windows.
    const bool isOurs = getpid() == process;
    if (isOurs && isListening) {
        wakeListener();
    } else if (!isOurs || !isClosing) {
        std::signal(signal, SIG_DFL);
        raise(signal);
    }
    errno = error;
}

// Returns null when the machine's folder can't be used. The process then only reacts to SIGTERM.
std::unique_ptr<MachineSocket> openSocket(DWORD session) {
    try {
        return std::make_unique<MachineSocket>(session);
    } catch (const std::exception&) {
        return nullptr;
    }
}

class MachineListener {
public:
    MachineListener();
    ~MachineListener();

private:
    void run();
    void deliver(const MachineMessage& message) const;

    const DWORD _session = processIdentity().session;
    const std::unique_ptr<MachineSocket> _socket = openSocket(_session);
    std::atomic<bool> _isStopping = false;
    std::thread _thread;
};

MachineListener::MachineListener() {
    if (process != getpid()) {
        wakeUp = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
        process = getpid();
    }
    std::uint64_t leftOver;
    [[maybe_unused]] const auto size = read(wakeUp, &leftOver, sizeof leftOver);

    // The other threads handle signals.
    sigset_t all, previous;
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &previous);
    _thread = std::thread([this] { run(); });
    pthread_sigmask(SIG_SETMASK, &previous, nullptr);

    isListening = true;
    struct sigaction action {};
    action.sa_handler = onTerminate;
    action.sa_flags = SA_RESTART;
    sigaction(SIGTERM, &action, nullptr);
}

MachineListener::~MachineListener() {
    isListening = false;
    _isStopping = true;
    wakeListener();
    _thread.join();
}

void MachineListener::run() {
    pollfd sources[] = {{wakeUp, POLLIN, 0}, {_socket ? _socket->descriptor() : -1, POLLIN, 0}};
    while (true) {
        if (poll(sources, 2, -1) < 0) continue;
        std::uint64_t count;
        if (read(wakeUp, &count, sizeof count) > 0) {
            if (_isStopping) return;
            deliver({WM_CLOSE, 0, 0});
        }
        if (!_socket) continue;
        while (const auto message = _socket->receive()) deliver(*message);
    }
}

void MachineListener::deliver(const MachineMessage& message) const {
    const auto isMeant = [&](const Window& window) {
        if (message.message != WM_WTSSESSION_CHANGE) return true;
        if (!window.sessionNotifications) return false;
        return window.sessionNotifications == NOTIFY_FOR_ALL_SESSIONS ||
               static_cast<DWORD>(message.lParam) == _session;
    };
    // Windows sends these two messages directly, and posts all others.
    const bool isSent = message.message == WM_QUERYENDSESSION || message.message == WM_ENDSESSION;

    auto& [mutex, classes, windows, queues] = desktop();
    const std::lock_guard lock(mutex);
    if (message.thread != 0) {
        const auto queue = queues.find(message.thread);
        if (queue == queues.end()) return;
        queue->second.posted.push_back({nullptr, message.message, message.wParam, message.lParam});
        return queue->second.update();
    }
    for (const auto& [handle, window] : windows) {
        if (!isMeant(window)) continue;
        auto& queue = queues[window.thread];
        (isSent ? queue.sent : queue.posted)
            .push_back({handle, message.message, message.wParam, message.lParam});
        queue.update();
    }
}

} // namespace

void listenWhileThereAreWindows() {
    static std::mutex mutex;
    // Never destroyed: a process may exit while it has windows.
    static auto& listener = *new std::unique_ptr<MachineListener>;

    const std::lock_guard lock(mutex);
    const bool isNeeded = [] {
        const std::lock_guard desktopLock(desktop().mutex);
        return !desktop().windows.empty();
    }();
    if (!isNeeded) {
        listener.reset();
    } else if (!listener) {
        listener = std::make_unique<MachineListener>();
    }
}

void noteClose() {
    isClosing = true;
}

} // namespace platform
