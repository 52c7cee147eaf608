#include "HostProgram.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <boost/asio/buffer.hpp>
#include <boost/asio/read_until.hpp>
#include <csignal>
#include <stdexcept>

HostProgram::HostProgram(const net::any_io_executor& executor, std::vector<std::string> arguments,
                         const std::string& variable)
    : _output(executor) {
    std::vector<std::string> line = {"setpriv", "--pdeathsig", "TERM", "--", "env", variable};
    line.insert(line.end(), arguments.begin(), arguments.end());
    std::vector<char*> pointers;
    for (auto& argument : line) pointers.push_back(argument.data());
    pointers.push_back(nullptr);

    int ends[2];
    if (::pipe2(ends, O_CLOEXEC) != 0) throw std::runtime_error("there is no pipe for " + arguments[0]);
    _output.assign(ends[0]);
    posix_spawn_file_actions_t streams;
    posix_spawn_file_actions_init(&streams);
    posix_spawn_file_actions_addopen(&streams, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    posix_spawn_file_actions_adddup2(&streams, ends[1], STDOUT_FILENO);
    posix_spawn_file_actions_adddup2(&streams, ends[1], STDERR_FILENO);
    // The program must not keep the port and the links open.
    posix_spawn_file_actions_addclosefrom_np(&streams, STDERR_FILENO + 1);
    // This process ignores some signals, and a new program would inherit that.
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGDEF);
    sigset_t signals;
    sigfillset(&signals);
    posix_spawnattr_setsigdefault(&attributes, &signals);
    const int error = posix_spawnp(&_process, pointers[0], &streams, &attributes, pointers.data(), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&streams);
    ::close(ends[1]);
    if (error != 0) throw std::runtime_error("can't start " + arguments[0]);
}

HostProgram::~HostProgram() {
    if (_process <= 0) return;
    ::kill(_process, SIGKILL);
    ::waitpid(_process, nullptr, 0);
}

std::optional<std::string> HostProgram::readLine(Yield yield) {
    beast::error_code error;
    const auto size = net::async_read_until(_output, net::dynamic_buffer(_received), '\n', yield[error]);
    if (error) return std::nullopt;
    auto line = _received.substr(0, size - 1);
    _received.erase(0, size);
    return line;
}

void HostProgram::end() const {
    if (_process > 0) ::kill(_process, SIGTERM);
}

bool HostProgram::succeeded() {
    int status = -1;
    ::waitpid(_process, &status, 0);
    _process = -1;
    return status == 0;
}
