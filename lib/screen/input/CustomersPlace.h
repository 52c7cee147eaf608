#pragma once

#include "wingdi.h"

// The client's windows, also those of another installation. There the customer says what the technician may
// do, so nothing that is played gets there: no click, no key, and nothing that is dragged.
namespace customersplace {

bool isAt(POINT place);
// Whether it has the keyboard.
bool isInFront();

} // namespace customersplace
