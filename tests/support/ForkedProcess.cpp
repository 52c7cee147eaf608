#include "support/ForkedProcess.h"

#include <poll.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <stdexcept>

ForkedProcess::ForkedProcess(const std::function<int(const Tell&)>& work) {
    int ends[2];
    if (pipe(ends) != 0) throw std::runtime_error("no pipe for the other process");
    _lines = ends[0];
    _id = fork();
    if (_id < 0) throw std::runtime_error("no other process");
    if (_id == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        close(ends[0]);
        // Skips the clean-up of the test framework, which the parent does.
        _exit(work([&](const std::string& line) {
            const auto text = line + "\n";
            if (write(ends[1], text.data(), text.size()) < 0) _exit(99);
        }));
    }
    close(ends[1]);
}

ForkedProcess::~ForkedProcess() {
    if (_id > 0) {
        signal(SIGKILL);
        wait();
    }
    close(_lines);
}

std::string ForkedProcess::hear() {
    std::string line;
    pollfd source{_lines, POLLIN, 0};
    char next;
    while (poll(&source, 1, 20'000) > 0 && read(_lines, &next, 1) == 1 && next != '\n') line += next;
    return line;
}

void ForkedProcess::signal(int signal) const {
    kill(_id, signal);
}

int ForkedProcess::wait() {
    int status = 0;
    waitpid(_id, &status, 0);
    _id = 0;
    return WIFSIGNALED(status) ? -WTERMSIG(status) : WEXITSTATUS(status);
}
