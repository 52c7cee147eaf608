#pragma once

#include <string>

#include "common/ScopedHandle.h"
#include "common/logging/Logger.h"

namespace common {

// A named mutex of the machine that lets one instance of a kind of process run. Held from create() to the end
// of the object.
class ProcessMutex {
public:
    enum class CreateResult {
        Created,
        AlreadyExists,
        Failed,
        // Somebody who has no business with it, which says nothing about our processes.
        Foreign,
    };

    // The service instance, mode 1, has a mutex of its own beside that of the process in the user's session.
    ProcessMutex(const std::string& baseName, int mode);

    CreateResult create();
    // Whether another process holds it. Creates nothing.
    bool existsElsewhere();

    const std::string& name() const { return _name; }

private:
    const std::string _name;
    ScopedHandle _handle;
    Logger _logger{"ProcessMutex"};
};

} // namespace common
