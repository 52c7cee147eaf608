#pragma once

#include <string>

// Which of the service's installations the agent belongs to.
enum class UnattendedEnvironment { Prod, Stage, Dev, Poc, Local };

struct UnattendedUiSettings {
    std::string companyId;
    UnattendedEnvironment environment = UnattendedEnvironment::Prod;
    // The customer's own application, whose sessions begin with a support key.
    bool offline = false;
};
