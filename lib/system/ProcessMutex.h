#pragma once

#include <chrono>
#include <string>

#include "common/ScopedHandle.h"
#include "common/logging/Logger.h"

namespace common {

// A named mutex of the machine that lets one instance of a kind of process run. The thread that calls
// create() holds it until the end of the object. That it exists says nothing: any user may keep it open.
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
    ~ProcessMutex();

    CreateResult create();
    // The same once the others have done with it, or after that time.
    void takeTurn(std::chrono::seconds longest);
    // Whether another process holds it. Creates nothing.
    bool isHeldElsewhere();

    const std::string& name() const { return _name; }

    // Everybody can list the names, and who knows a session's number gets into it.
    static std::string nameOfSession(const std::string& sessionId);

private:
    const std::string _name;
    ScopedHandle _handle;
    Logger _logger{"ProcessMutex"};
};

} // namespace common
