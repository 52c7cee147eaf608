#include "support/Keeper.h"

#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <fstream>

#include "support/HangWatch.h"

namespace {

// Until waitpid, no other process can get the id of a child, so the signal never hits another process. The
// children of an ended child become this process's own.
void endChildren() {
    do {
        std::ifstream children("/proc/thread-self/children");
        for (pid_t child; children >> child;) kill(child, SIGKILL);
    } while (waitpid(-1, nullptr, 0) > 0);
}

// Uses the same codes as a shell.
int exitCodeOf(pid_t process) {
    int status = 0;
    if (waitpid(process, &status, 0) != process) return EXIT_FAILURE;
    return WIFSIGNALED(status) ? 128 + WTERMSIG(status) : WEXITSTATUS(status);
}

// Runs the keeper. All processes that the test starts are below it, even detached ones. The keeper ends with
// the test, and ends the test with the first program.
[[noreturn]] void keep(pid_t test) {
    sigset_t news;
    sigemptyset(&news);
    sigaddset(&news, SIGCHLD);
    sigaddset(&news, SIGTERM);
    constexpr timespec turn{1, 0};
    for (int signal = SIGCHLD; signal == SIGCHLD || signal == -1;
         signal = sigtimedwait(&news, nullptr, &turn)) {
        lookForHang(test);
        siginfo_t ended{};
        while (waitid(P_ALL, 0, &ended, WEXITED | WNOHANG | WNOWAIT) == 0 && ended.si_pid != 0) {
            const int code = exitCodeOf(ended.si_pid);
            if (ended.si_pid != test) continue;
            endChildren();
            _exit(code);
        }
    }
    endChildren();
    _exit(EXIT_FAILURE);
}

} // namespace

void splitOff() {
    if (std::getenv("TEST_IS_KEPT")) return;
    prepareHangWatch();
    const pid_t program = getpid();
    if (const pid_t keeper = fork(); keeper != 0) _exit(exitCodeOf(keeper));

    // Signals from the terminal are for the test only.
    sigset_t all, before;
    sigfillset(&all);
    sigprocmask(SIG_BLOCK, &all, &before);
    prctl(PR_SET_CHILD_SUBREAPER, 1);
    prctl(PR_SET_PDEATHSIG, SIGTERM);
    if (getppid() != program) _exit(EXIT_FAILURE);
    if (const pid_t test = fork(); test != 0) keep(test);
    sigprocmask(SIG_SETMASK, &before, nullptr);
    setenv("TEST_IS_KEPT", "1", 1);
}
