#pragma once

#include <chrono>
#include <string>

#include "common/ScopedHandle.h"
#include "common/logging/Logger.h"

namespace common {

// A named mutex that lets one instance of a kind of process run. The thread that calls create() holds it
// until the end of the object.
class ProcessMutex {
public:
    enum class CreateResult { Created, AlreadyExists, Failed };

    // InUserMode and AsService are two mutexes of the whole computer. InSession is one of this Windows
    // session.
    enum Mode { InUserMode, AsService, InSession };

    ProcessMutex(const std::string& baseName, Mode mode);
    ~ProcessMutex();

    CreateResult create();
    // Waits for the other holder, and goes on without the mutex after that time.
    void takeTurn(std::chrono::seconds longest);
    // Creates nothing.
    bool isHeldElsewhere();

    const std::string& name() const { return _name; }

    // A user can list the names, and enter a session by its number. So the name has only a digest of it.
    static std::string nameOfSession(const std::string& sessionId);

private:
    const std::string _name;
    ScopedHandle _handle;
    Logger _logger{"ProcessMutex"};
};

} // namespace common
