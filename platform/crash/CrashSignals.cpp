#include "platform/crash/CrashSignals.h"

#include <poll.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <ucontext.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <mutex>

namespace platform {
namespace {

constexpr int fatalSignals[] = {SIGSEGV, SIGBUS, SIGABRT, SIGFPE, SIGILL, SIGTRAP, SIGSYS};
// The longest time in milliseconds that a crashing process waits for its handler.
constexpr int longestWait = 20000;

std::atomic<int> handlerSocket{-1};
std::atomic<pid_t> handlerProcess{0};
std::atomic<pid_t> ownProcess{0};
std::atomic<pid_t> crashedThread{0};

// The code from here to the end of onCrash runs in a crashed process. It may hold any lock and have no free
// memory, so it only makes system calls.

void tell(const CrashNotice& notice) {
    // A dead handler is being replaced, so try again.
    for (int attempt = 0; attempt < 30; ++attempt, poll(nullptr, 0, 100)) {
        const int socket = handlerSocket;
        // On some systems only a parent may read a process. This allows the handler to do it.
        prctl(PR_SET_PTRACER, handlerProcess.load(), 0, 0, 0);
        if (send(socket, &notice, sizeof(notice), MSG_NOSIGNAL | MSG_DONTWAIT) != sizeof(notice)) continue;
        pollfd state{socket, POLLIN, 0};
        char answer = 0;
        // A handler that has just started first says that it is ready.
        do {
            while (poll(&state, 1, longestWait) < 0 && errno == EINTR) {
            }
        } while (recv(socket, &answer, 1, MSG_DONTWAIT) == 1 && answer != CrashNotice::reported);
        return;
    }
}

// After a call of an invalid address, the stack has nothing to show but the return address. Return there, so
// that the report names the caller.
void returnFromNowhere([[maybe_unused]] const siginfo_t& fault, [[maybe_unused]] void* context) {
#ifdef __x86_64__
    auto& registers = static_cast<ucontext_t*>(context)->uc_mcontext.gregs;
    if (registers[REG_RIP] != reinterpret_cast<greg_t>(fault.si_addr)) return;
    registers[REG_RIP] = *reinterpret_cast<greg_t*>(registers[REG_RSP]);
    registers[REG_RSP] += sizeof(greg_t);
#endif
}

void onCrash(int signal, siginfo_t* fault, void* context) {
    const auto thread = gettid();
    pid_t first = 0;
    // A child process without a program of its own has no handler.
    if (getpid() == ownProcess && crashedThread.compare_exchange_strong(first, thread)) {
        // Another process can send these signals, too. There is no address then.
        const bool isAboutMemory =
            (signal == SIGSEGV || signal == SIGBUS) && fault->si_code > 0 && fault->si_code != SI_KERNEL;
        if (isAboutMemory) returnFromNowhere(*fault, context);
        tell({thread, signal,
              isAboutMemory ? reinterpret_cast<std::uintptr_t>(fault->si_addr) : CrashNotice::noAddress});
    } else if (first != 0 && first != thread) {
        // Wait here: one report is enough, and the first thread ends the process.
        poll(nullptr, 0, longestWait);
    }
    struct sigaction standard {};
    standard.sa_handler = SIG_DFL;
    sigaction(signal, &standard, nullptr);
    // The signal arrives when this function returns. It ends the process before anything else runs.
    raise(signal);
}

// The handler needs a stack of its own when a thread has used up its normal one.
void provideStack() {
    static char stack[64 * 1024];
    stack_t current{};
    if (sigaltstack(nullptr, &current) == 0 && !(current.ss_flags & SS_DISABLE)) return;
    stack_t own{};
    own.ss_sp = stack;
    own.ss_size = sizeof(stack);
    sigaltstack(&own, nullptr);
}

void installSignals() {
    provideStack();
    struct sigaction action {};
    action.sa_sigaction = onCrash;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    sigfillset(&action.sa_mask);
    for (const int signal : fatalSignals) sigaction(signal, &action, nullptr);
}

} // namespace

void tellCrashesTo(int socket, pid_t handler) {
    handlerSocket = socket;
    handlerProcess = handler;
    ownProcess = getpid();
    static std::once_flag once;
    std::call_once(once, installSignals);
}

} // namespace platform
