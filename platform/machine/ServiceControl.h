#pragma once

#include <chrono>
#include <functional>

#include "platform/machine/Services.h"

// Sends controls to the process of a Windows service, which listens while its dispatcher runs.
namespace platform {

struct ServiceControl {
    DWORD control;
    // For a change of a session: the event, and the session's id.
    DWORD eventType = 0;
    DWORD session = 0;
};

// Returns the result of the service's handler, ERROR_SERVICE_REQUEST_TIMEOUT after too long a time, or
// ERROR_SERVICE_NOT_ACTIVE when no service listens.
DWORD sendControl(ServiceId service, const ServiceControl& control, std::chrono::milliseconds patience);
// Does not wait for the service.
void postControl(ServiceId service, const ServiceControl& control);

// Receives the controls of a service.
class ServiceSocket {
public:
    explicit ServiceSocket(ServiceId service);
    ~ServiceSocket();
    ServiceSocket(const ServiceSocket&) = delete;
    ServiceSocket& operator=(const ServiceSocket&) = delete;

    // Readable when a control waits.
    int descriptor() const { return _descriptor; }
    void handleNext(const std::function<DWORD(const ServiceControl&)>& handler) const;

private:
    const int _descriptor;
};

} // namespace platform
