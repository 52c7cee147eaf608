#pragma once

#include <chrono>
#include <functional>

#include "platform/machine/Services.h"

// The way of a control into the process of a service, which listens while its dispatcher runs.
namespace platform {

struct ServiceControl {
    DWORD control;
    // For a change of a session: what has happened to which one.
    DWORD eventType = 0;
    DWORD session = 0;
};

// Returns what the service's handler did, ERROR_SERVICE_REQUEST_TIMEOUT when that took too long, or
// ERROR_SERVICE_NOT_ACTIVE when nobody listens.
DWORD sendControl(ServiceId service, const ServiceControl& control, std::chrono::milliseconds patience);
// Leaves it to the service when it looks at the control.
void postControl(ServiceId service, const ServiceControl& control);

// The listening end.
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
