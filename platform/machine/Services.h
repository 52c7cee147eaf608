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

// A service as it stands in the machine's database, where all who have to do with it change it: its
// administrator (ServiceConfiguration.cpp, ServiceOperation.cpp), its supervisor (Supervisor.cpp) and the
// service itself (ServiceProcess.cpp).
struct Service {
    ServiceId id;
    std::wstring name;
    std::wstring displayName;
    std::wstring command;
    std::wstring dependencies;
    DWORD start;
    DWORD errorControl;
    // It was deleted while it ran and goes with the next restart.
    bool isDeleted;

    SERVICE_STATUS status;
    // Its supervisor starts it, or has started it, without having been asked: after a failure or with the
    // machine.
    bool isAutomatic;
    // For its main function, as a command line.
    std::wstring arguments;
    std::optional<ProcessKey> process;
    // Whether that process has reached its dispatcher.
    bool isConnected;
    std::optional<ProcessKey> supervisor;

    bool isStopped() const { return status.dwCurrentState == SERVICE_STOPPED; }
};

// In the order in which they were created.
std::vector<Service> services();
std::optional<Service> findService(ServiceId id);
std::optional<Service> findService(std::wstring_view name);
// The one that runs in this process.
std::optional<Service> findService(const ProcessKey& process);

} // namespace platform
