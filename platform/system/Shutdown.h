#pragma once

#include "windef.h"

namespace platform {

// While this exists, the machine goes down: no service starts, and none comes back. It ends with its process.
class Shutdown {
public:
    Shutdown();
    ~Shutdown();
    Shutdown(const Shutdown&) = delete;
    Shutdown& operator=(const Shutdown&) = delete;

    // False when another process takes the machine down already.
    bool isOurs() const { return _isOurs; }

    static bool isUnderWay();

private:
    const bool _isOurs;
};

// From now on no program starts in the session. It is this process that ends it; should that fail, the
// session is open again.
void closeSession(DWORD id);
bool isOpen(DWORD session);

} // namespace platform
