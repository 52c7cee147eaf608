/*
 * Brings controls to a service through a Unix socket, with one connection for each control.
 * sendControl sends the structure and waits for the handler's result, while postControl hangs up
 * after sending. In the service's process, a ServiceSocket listens, and each call of handleNext
 * serves one connection. Both ends find each other through addressOf and exchange raw bytes, so
 * they must agree on the layout of ServiceControl.
 */
#include "platform/machine/ServiceControl.h"

#include <sys/socket.h>
#include <sys/time.h>
#include <sys/un.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>

#include "platform/state/PipePath.h"
#include "winerror.h"

namespace platform {
namespace {

using std::chrono::milliseconds;

sockaddr_un addressOf(ServiceId service) {
    // Starts zeroed, and the copy leaves out the last byte, so the path always ends with a zero.
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    pipePath("service-control-" + std::to_string(service))
        .copy(address.sun_path, sizeof address.sun_path - 1);
    return address;
}

const sockaddr* generic(const sockaddr_un& address) {
    return reinterpret_cast<const sockaddr*>(&address);
}

void limitWaits(int socket, milliseconds patience) {
    // Splits 1500 ms into 1 s and 500000 µs.
    const timeval limit{patience.count() / 1000, patience.count() % 1000 * 1000};
    setsockopt(socket, SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof limit);
    setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
}

int listenFor(ServiceId service) {
    // This socket type keeps messages apart, so a single recv gets a whole control.
    const int descriptor = socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0);
    const auto address = addressOf(service);
    // A former process of the service may have left its socket.
    unlink(address.sun_path);
    if (bind(descriptor, generic(address), sizeof address) != 0 || listen(descriptor, SOMAXCONN) != 0) {
        // Saved first, because close may change errno.
        const int error = errno;
        close(descriptor);
        throw std::system_error(error, std::generic_category(), "the socket for a service's controls");
    }
    return descriptor;
}

// Returns the socket on which the control was sent, or -1 when no service listens.
int send(ServiceId service, const ServiceControl& control, milliseconds patience) {
    const int descriptor = socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0);
    limitWaits(descriptor, patience);
    const auto address = addressOf(service);
    // Without MSG_NOSIGNAL, a service that hangs up at this moment would end the sender with
    // SIGPIPE.
    if (connect(descriptor, generic(address), sizeof address) == 0 &&
        ::send(descriptor, &control, sizeof control, MSG_NOSIGNAL) == sizeof control) {
        return descriptor;
    }
    close(descriptor);
    return -1;
}

} // namespace

DWORD sendControl(ServiceId service, const ServiceControl& control, milliseconds patience) {
    const int descriptor = send(service, control, patience);
    if (descriptor < 0) return ERROR_SERVICE_NOT_ACTIVE;
    DWORD result;
    const auto size = recv(descriptor, &result, sizeof result, 0);
    // EAGAIN means that the patience ran out. A connection closed without an answer gives the size
    // 0 and counts as a service that isn't active.
    const bool isLate = size < 0 && errno == EAGAIN;
    close(descriptor);
    if (size == sizeof result) return result;
    return isLate ? ERROR_SERVICE_REQUEST_TIMEOUT : ERROR_SERVICE_NOT_ACTIVE;
}

void postControl(ServiceId service, const ServiceControl& control) {
    const int descriptor = send(service, control, milliseconds(200));
    if (descriptor >= 0) close(descriptor);
}

ServiceSocket::ServiceSocket(ServiceId service) : _descriptor(listenFor(service)) {}

ServiceSocket::~ServiceSocket() {
    // The socket's file stays behind, and the next listenFor removes it.
    close(_descriptor);
}

void ServiceSocket::handleNext(const std::function<DWORD(const ServiceControl&)>& handler) const {
    const int connection = accept4(_descriptor, nullptr, nullptr, SOCK_CLOEXEC);
    if (connection < 0) return;
    // A sender that connects but stays silent holds up the next controls for a second at most.
    limitWaits(connection, milliseconds(1000));
    ServiceControl control;
    if (recv(connection, &control, sizeof control, 0) == sizeof control) {
        const DWORD result = handler(control);
        ::send(connection, &result, sizeof result, MSG_NOSIGNAL);
    }
    close(connection);
}

} // namespace platform
