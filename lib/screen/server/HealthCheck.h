#pragma once

#include "screen/runtime/Log.h"

// Looks whether the computer has what the screen server needs, and tells the log what computer it is.
class CQDMHealthCheck : private TQDMLogFacilityW<CQDMHealthCheck> {
public:
    bool Run() const;

private:
    void reportGraphics() const;
    bool checkMonitors() const;
    bool checkCompanions() const;
};
