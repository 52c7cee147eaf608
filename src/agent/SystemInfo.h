#pragma once

#include <memory>
#include <string>

#include "system/SystemInfoBase.h"

namespace solvane::unattended {

// The user of this computer, as its domain knows them. Empty outside a domain.
struct AccountInfo {
    std::wstring accountName;
    std::wstring domainName;
};

// What the agent tells of its computer: read once, when it starts.
class SystemInfo final : private common::SystemInfoBase {
public:
    explicit SystemInfo(std::unique_ptr<common::ITaskQueue> taskQueue);

    const AccountInfo& account() const { return _account; }
    const platform::OperatingEnvironment& environment() const { return _environment; }

private:
    const AccountInfo _account;
    const platform::OperatingEnvironment _environment;
};

} // namespace solvane::unattended
