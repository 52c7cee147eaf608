#pragma once

#include "screen/runtime/Log.h"

// Checks whether the computer has what the screen server needs, and describes the computer in the log.
class CQDMHealthCheck : private TQDMLogFacilityW<CQDMHealthCheck> {
public:
    bool Run() const;

private:
    void reportGraphics() const;
    bool checkMonitors() const;
    bool checkCompanions() const;
};
