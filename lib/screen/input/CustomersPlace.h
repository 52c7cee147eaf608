#pragma once

#include "screen/input/InputHook.h"
#include "screen/input/MouseInjector.h"
#include "wingdi.h"

// The client's windows, also those of another installation. There the customer says what the technician may
// do. They ignore what is pressed for a technician; but their frames belong to the system, and what is
// dragged comes from elsewhere. So nothing is played while it would get there.
namespace customersplace {

// Whether such a step would happen there.
bool isMetBy(const QDMMouseInput& step);
bool hasPointer();
// Whether it has the keyboard.
bool isInFront();
// Whether somebody types a password in a window of an agent's icon, or looks it up.
bool isTrayInUse(const CQDMTerminalInputHookHelper& hand);
// Whether any of them would lose something to what is painted there. Those without a title come back to the
// top by themselves.
bool isCoveredBy(const RECT& painting);

} // namespace customersplace
