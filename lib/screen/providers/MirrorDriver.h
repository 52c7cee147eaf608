#pragma once

#include "screen/runtime/Log.h"

// Looks for the display driver that keeps a copy of the screen and knows what has changed in it.
class CQDMMirrorDriverLink : private TQDMLogFacilityW<CQDMMirrorDriverLink> {
public:
    CQDMMirrorDriverLink() : TQDMLogFacilityW("MirrorDriverLink") {}

    bool FindDevice() const;
};
