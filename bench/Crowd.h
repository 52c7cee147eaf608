#pragma once

#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <vector>

// Processes of the host that do not belong to the simulated machine.
class Crowd {
public:
    explicit Crowd(std::size_t size) {
        for (std::size_t i = 0; i < size; ++i) {
            const pid_t id = fork();
            if (id == 0) {
                execl("/bin/sleep", "sleep", "1000", nullptr);
                _exit(1);
            }
            _ids.push_back(id);
        }
    }
    ~Crowd() {
        for (const pid_t id : _ids) kill(id, SIGKILL);
        for (const pid_t id : _ids) waitpid(id, nullptr, 0);
    }

private:
    std::vector<pid_t> _ids;
};
