#include "support/ScreenReader.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <catch2/catch.hpp>
#include <csignal>
#include <cstdlib>
#include <sstream>
#include <stdexcept>
#include <thread>

#include "support/Built.h"
#include "support/Installation.h"
#include "support/ScreenSession.h"

extern char** environ;

namespace {

// The bus also listens on a port, which shows that it is ready.
constexpr char bus[] = R"(<busconfig>
    <listen>unix:path=FOLDER/bus</listen>
    <listen>tcp:host=127.0.0.1,port=PORT,family=ipv4</listen>
    <policy context="default"><allow send_destination="*"/><allow receive_sender="*"/><allow own="*"/></policy>
</busconfig>)";

std::string script() {
    return built("tests/scripts/screen_reader.py");
}

} // namespace

ScreenReader::ScreenReader(std::string program)
    : _program(std::move(program)), _bus("dbus-daemon --nofork --config-file FOLDER/configuration", bus) {
    std::filesystem::permissions(_bus.folder(), std::filesystem::perms::owner_all);
    setenv("XDG_RUNTIME_DIR", _bus.folder().c_str(), 1);
    setenv("DBUS_SESSION_BUS_ADDRESS", ("unix:path=" + (_bus.folder() / "bus").string()).c_str(), 1);
}

ScreenReader::~ScreenReader() {
    stopAnswering();
    unsetenv("XDG_RUNTIME_DIR");
    unsetenv("DBUS_SESSION_BUS_ADDRESS");
}

void ScreenReader::start() const {
    runOnHost("/usr/libexec/at-spi-bus-launcher --launch-immediately --screen-reader=1 > /dev/null 2>&1 &");
}

void ScreenReader::answerQuestions() const {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
        throw std::runtime_error("no line to the screen reader");
    _line = ends[0];
    constexpr timeval patience{90, 0};
    setsockopt(_line, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    for (const int own : {STDIN_FILENO, STDOUT_FILENO})
        posix_spawn_file_actions_adddup2(&files, ends[1], own);
    posix_spawn_file_actions_addopen(&files, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
    const auto file = script();
    const char* const arguments[] = {"/usr/bin/python3", "-B", file.c_str(), _program.c_str(), nullptr};
    const int error =
        posix_spawn(&_reader, arguments[0], &files, nullptr, const_cast<char**>(arguments), environ);
    posix_spawn_file_actions_destroy(&files);
    close(ends[1]);
    if (error != 0) throw std::runtime_error("the screen reader does not start");
}

void ScreenReader::stopAnswering() const {
    if (_line < 0) return;
    close(_line);
    _line = -1;
    kill(_reader, SIGKILL);
    waitpid(_reader, nullptr, 0);
}

std::string ScreenReader::ask(const std::string& text) const {
    if (_line < 0) answerQuestions();
    const auto question = text + '\n';
    std::string answer;
    if (send(_line, question.data(), question.size(), MSG_NOSIGNAL) > 0) {
        char piece[4096];
        for (ssize_t size; (size = recv(_line, piece, sizeof piece, 0)) > 0;) {
            answer.append(piece, static_cast<std::size_t>(size));
            // The answer ends with an empty line.
            if (answer == "\n" || (answer.size() > 1 && answer.compare(answer.size() - 2, 2, "\n\n") == 0))
                return answer.substr(0, answer.size() - 1);
        }
    }
    // The bus does not exist yet, or has ended. The next question starts again.
    stopAnswering();
    return {};
}

std::string ScreenReader::text(const std::string& kind) const {
    std::istringstream all(ask({}));
    std::string chosen;
    for (std::string line; std::getline(all, line);) {
        if (line.rfind(kind, 0) == 0) chosen += line + '\n';
    }
    return chosen;
}

bool ScreenReader::reads(const std::string& text) const {
    std::string all;
    const bool isRead = Installation::waitFor([&] {
        all = ask(text);
        return all.find(text) != std::string::npos;
    });
    if (!isRead) UNSCOPED_INFO(all);
    return isRead;
}

// Also waits for the window manager, which could still take the focus away.
bool ScreenReader::hasFocus(const std::string& item) const {
    return reads(item + " (focus)") && Installation::waitFor([] {
               const auto window = outputOf("xdotool getwindowfocus 2> /dev/null");
               return !window.empty() && window == outputOf("xdotool getactivewindow 2> /dev/null");
           });
}

bool ScreenReader::hasReadQuestion(const std::string& item) const {
    if (!hasFocus(item)) return false;
    std::this_thread::sleep_for(std::chrono::seconds(2));
    return true;
}

// Each new line of the chat moves the focus back to the text field. So start from there.
void ScreenReader::pressButton(const std::string& name, const std::string& keys) const {
    REQUIRE(reads("push button: " + name));
    REQUIRE(hasFocus("text: Enter your message here"));
    runOnHost("xdotool key " + keys + " space");
}

std::string ScreenReader::menu(const std::string& command) {
    return outputOf("timeout 20 /usr/bin/python3 -B " + script() + " --menu '" + command + "'");
}
