#pragma once

#include "screen/input/MouseInjector.h"

// The client's windows, also those of another installation. There the customer says what the technician may
// do, so nothing that is played gets there: no click, no turn of the wheel, no key, and nothing that is
// dragged.
namespace customersplace {

// Whether such a step would happen there.
bool isMetBy(const QDMMouseInput& step);
// Whether it has the keyboard.
bool isInFront();

} // namespace customersplace
