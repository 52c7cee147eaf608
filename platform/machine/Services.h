#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/system/ProcessStatus.h"
#include "winsvc.h"

namespace platform {

using ServiceId = std::int64_t;

// A Windows service as it is stored in the machine's database. Several parts change it: the administration
// (ServiceConfiguration.cpp, ServiceOperation.cpp), the service's supervisor (Supervisor.cpp) and its own
// process (ServiceProcess.cpp).
struct Service {
    ServiceId id;
    std::wstring name;
    std::wstring displayName;
    std::wstring command;
    std::wstring dependencies;
    DWORD start;
    DWORD errorControl;
    // The service was deleted while it ran. The entry disappears at the next restart.
    bool isDeleted;

    SERVICE_STATUS status;
    // The supervisor starts the service by itself: after a failure, or at the start of the machine.
    bool isAutomatic;
    // The arguments of the main function, as a command line.
    std::wstring arguments;
    std::optional<ProcessKey> process;
    // Whether the process has called its dispatcher.
    bool isConnected;
    std::optional<ProcessKey> supervisor;

    bool isStopped() const { return status.dwCurrentState == SERVICE_STOPPED; }
};

// In the order of their creation.
std::vector<Service> services();
std::optional<Service> findService(ServiceId id);
std::optional<Service> findService(std::wstring_view name);
// The service that runs in this process.
std::optional<Service> findService(const ProcessKey& process);

} // namespace platform
