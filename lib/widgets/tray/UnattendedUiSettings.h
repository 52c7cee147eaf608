#pragma once

#include <string>

// The maker's servers that the agent belongs to.
enum class UnattendedEnvironment { Prod, Stage, Dev, Poc, Local };

struct UnattendedUiSettings {
    std::string companyId;
    UnattendedEnvironment environment = UnattendedEnvironment::Prod;
    // Whether it is the application with which a customer begins a session by a support key.
    bool offline = false;
};
