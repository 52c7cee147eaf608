#pragma once

// What programs report of themselves for people who can't see the screen.
// Real, over AT-SPI: programs made with Qt or GTK report, and only where there is a session bus. The system's
// own events lead back to the program, which is then asked where it has changed; here they bring the place
// along.

#include "wingdi.h"

// The mouse pointer, whose place is empty. Everything else has another number.
constexpr LONG OBJID_CURSOR = -9;

using ACCESSIBLEEVENTPROC = void (*)(LONG object, const RECT& place, void* parameter);
// Calls the procedure, on a thread of its own, until the handle is closed. Null when nobody can be heard.
HANDLE SetAccessibleEventHook(ACCESSIBLEEVENTPROC procedure, void* parameter);
