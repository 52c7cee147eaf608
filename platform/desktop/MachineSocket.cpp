#include "platform/desktop/MachineSocket.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/time.h>
#include <sys/un.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <random>
#include <system_error>

#include "platform/state/MachineFolder.h"
#include "processthreadsapi.h"

namespace platform {
namespace {

[[noreturn]] void fail(const char* what) {
    throw std::system_error(errno, std::generic_category(), what);
}

int openFolder() {
    const auto folder = machineFolder() / "windows";
    std::filesystem::create_directory(folder);
    const int descriptor = open(folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC);
    if (descriptor < 0) fail("the machine's folder of sockets");
    return descriptor;
}

int openSocket() {
    const int descriptor = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (descriptor < 0) fail("a socket for the machine's messages");
    return descriptor;
}

sockaddr_un addressOf(const std::string& path) {
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    path.copy(address.sun_path, sizeof address.sun_path - 1);
    return address;
}

// Unique, since a former process with the same id may have left its socket.
std::string newSocketName(DWORD session) {
    return std::to_string(session) + "-" + std::to_string(GetCurrentProcessId()) + "-" +
           std::to_string(std::random_device()());
}

} // namespace

SocketFolder::SocketFolder() : _descriptor(openFolder()) {}

SocketFolder::~SocketFolder() {
    close(_descriptor);
}

std::string SocketFolder::path(const std::string& name) const {
    return "/proc/self/fd/" + std::to_string(_descriptor) + "/" + name;
}

MachineSocket::MachineSocket(DWORD session) : _name(newSocketName(session)), _descriptor(openSocket()) {
    // The socket gets its final name only when it can receive: a sender removes sockets that can't.
    const auto hidden = "." + _name;
    const auto address = addressOf(_folder.path(hidden));
    if (bind(_descriptor, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
        renameat(_folder.descriptor(), hidden.c_str(), _folder.descriptor(), _name.c_str()) != 0) {
        const int error = errno;
        close(_descriptor);
        throw std::system_error(error, std::generic_category(), "the socket for the machine's messages");
    }
}

MachineSocket::~MachineSocket() {
    unlinkat(_folder.descriptor(), _name.c_str(), 0);
    close(_descriptor);
}

std::optional<MachineMessage> MachineSocket::receive() const {
    MachineMessage message;
    const auto size = recv(_descriptor, &message, sizeof message, MSG_DONTWAIT | MSG_TRUNC);
    return size == sizeof message ? std::optional(message) : std::nullopt;
}

std::size_t sendToMachine(const std::function<bool(DWORD session, DWORD process)>& isMeant,
                          const MachineMessage& message) {
    const SocketFolder folder;
    const int descriptor = openSocket();
    const timeval patience{0, 200'000};
    setsockopt(descriptor, SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience);

    std::size_t reached = 0;
    for (const auto& entry : std::filesystem::directory_iterator(folder.path(""))) {
        const auto name = entry.path().filename().string();
        DWORD session, process;
        if (std::sscanf(name.c_str(), "%u-%u-", &session, &process) != 2) continue;
        const auto address = addressOf(folder.path(name));
        if (connect(descriptor, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) {
            if (errno == ECONNREFUSED) unlinkat(folder.descriptor(), name.c_str(), 0);
            continue;
        }
        if (isMeant(session, process) && send(descriptor, &message, sizeof message, MSG_NOSIGNAL) > 0)
            ++reached;
    }
    close(descriptor);
    return reached;
}

} // namespace platform
