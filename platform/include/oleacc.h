#pragma once

// Accessibility events: the changes that programs report for people who can't see the screen.
//
// Real, over AT-SPI. Only programs made with Qt or GTK report, and only with a session bus. On Windows, the
// receiver must ask the program for the place of a change. Here the event includes the place.

#include "wingdi.h"

// An event of the mouse pointer. Its place is empty. All other events have another number.
constexpr LONG OBJID_CURSOR = -9;

using ACCESSIBLEEVENTPROC = void (*)(LONG object, const RECT& place, void* parameter);
// Calls the procedure on a thread of its own until the handle is closed. Returns null when no events can be
// received.
HANDLE SetAccessibleEventHook(ACCESSIBLEEVENTPROC procedure, void* parameter);
