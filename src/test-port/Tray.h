#pragma once

#include "widgets/tray/IUnattendedUiProvider.h"

namespace testport {

// From now on, the component test can choose what a user chooses in this tray.
void playUserOf(IUnattendedUiProvider& tray);

} // namespace testport
