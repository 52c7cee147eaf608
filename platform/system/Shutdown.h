#pragma once

#include "windef.h"

namespace platform {

// While this object exists, the machine is shutting down: no Windows service starts. It ends with its
// process.
class Shutdown {
public:
    Shutdown();
    ~Shutdown();
    Shutdown(const Shutdown&) = delete;
    Shutdown& operator=(const Shutdown&) = delete;

    // False when another process is already shutting the machine down.
    bool isOurs() const { return _isOurs; }

    static bool isUnderWay();

private:
    const bool _isOurs;
};

// No program can start in the session any more. This process must end the session. If this process dies
// before that, the session is open again.
void closeSession(DWORD id);
bool isOpen(DWORD session);

} // namespace platform
