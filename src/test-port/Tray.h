#pragma once

#include "widgets/tray/IUnattendedUiProvider.h"

namespace testport {

// From now on the component test is the person at this tray: what it wants goes the way of what its dialogs
// give.
void playUserOf(IUnattendedUiProvider& tray);

} // namespace testport
