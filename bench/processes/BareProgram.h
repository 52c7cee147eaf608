#pragma once

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <stdexcept>

#include "support/Built.h"

extern char** environ;

// Runs the program BareQt, which the client's programs are compared with.
class BareProgram {
public:
    BareProgram() {
        if (pipe(_input) != 0 || pipe(_output) != 0) throw std::runtime_error("no pipe");
        posix_spawn_file_actions_t streams;
        posix_spawn_file_actions_init(&streams);
        posix_spawn_file_actions_adddup2(&streams, _input[0], STDIN_FILENO);
        posix_spawn_file_actions_adddup2(&streams, _output[1], STDOUT_FILENO);
        // Otherwise the program would keep its own input open.
        posix_spawn_file_actions_addclose(&streams, _input[1]);
        auto path = built("bench/BareQt.exe");
        char* const arguments[] = {path.data(), nullptr};
        const auto start = std::chrono::system_clock::now().time_since_epoch();
        if (posix_spawn(&_process, path.c_str(), &streams, nullptr, arguments, environ) != 0)
            throw std::runtime_error("no " + path);
        posix_spawn_file_actions_destroy(&streams);

        char text[32]{};
        if (read(_output[0], text, sizeof(text) - 1) <= 0) throw std::runtime_error("it does not start");
        _timeToLoop = std::chrono::nanoseconds(std::atoll(text)) - start;
    }
    ~BareProgram() {
        close(_input[1]);
        waitpid(_process, nullptr, 0);
        for (const int descriptor : {_input[0], _output[0], _output[1]}) close(descriptor);
    }
    BareProgram(const BareProgram&) = delete;
    BareProgram& operator=(const BareProgram&) = delete;

    double millisecondsToLoop() const {
        return std::chrono::duration<double, std::milli>(_timeToLoop).count();
    }

private:
    int _input[2]{}, _output[2]{};
    pid_t _process = -1;
    std::chrono::nanoseconds _timeToLoop{};
};
