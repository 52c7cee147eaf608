#include <fcntl.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <memory>
#include <thread>

#include "oleacc.h"
#include "platform/system/Errors.h"
#include "platform/system/Object.h"
#include "platform/system/SystemPrograms.h"
#include "winerror.h"

namespace {

// Runs the program that receives the accessibility events and prints their places.
class Hook final : public platform::Object {
public:
    Hook(ACCESSIBLEEVENTPROC procedure, void* parameter) : _procedure(procedure), _parameter(parameter) {
        int ends[2];
        if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return;
        _own = ends[0];
        _lines = fdopen(dup(_own), "r");
        posix_spawn_file_actions_t streams;
        posix_spawn_file_actions_init(&streams);
        posix_spawn_file_actions_adddup2(&streams, ends[1], STDIN_FILENO);
        posix_spawn_file_actions_adddup2(&streams, ends[1], STDOUT_FILENO);
        // The program would print warnings on a computer without accessibility.
        posix_spawn_file_actions_addopen(&streams, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
        const auto program = (platform::systemPrograms() / "atbroker.exe").string();
        char* const arguments[] = {const_cast<char*>(program.c_str()), nullptr};
        if (posix_spawn(&_process, program.c_str(), &streams, nullptr, arguments, environ) != 0) _process = 0;
        posix_spawn_file_actions_destroy(&streams);
        close(ends[1]);
        // An empty first line says that the program is ready.
        char line[64];
        _isReady = _process && _lines && std::fgets(line, sizeof line, _lines);
        if (_isReady) _thread = std::thread([this] { run(); });
    }
    ~Hook() override {
        // This ends the program, and so the thread.
        if (_own >= 0) shutdown(_own, SHUT_RDWR);
        if (_thread.joinable()) _thread.join();
        if (_process) waitpid(_process, nullptr, 0);
        if (_lines) std::fclose(_lines);
        if (_own >= 0) close(_own);
    }

    bool isReady() const { return _isReady; }

private:
    void run() const {
        LONG object;
        RECT place;
        while (std::fscanf(_lines, "%d %d %d %d %d", &object, &place.left, &place.top, &place.right,
                           &place.bottom) == 5) {
            _procedure(object, place, _parameter);
        }
    }

    const ACCESSIBLEEVENTPROC _procedure;
    void* const _parameter;
    int _own = -1;
    std::FILE* _lines = nullptr;
    pid_t _process = 0;
    bool _isReady = false;
    std::thread _thread;
};

} // namespace

HANDLE SetAccessibleEventHook(ACCESSIBLEEVENTPROC procedure, void* parameter) {
    auto hook = std::make_shared<Hook>(procedure, parameter);
    if (!hook->isReady()) return platform::succeeded(ERROR_NOT_SUPPORTED), nullptr;
    return platform::openHandle(std::move(hook));
}
