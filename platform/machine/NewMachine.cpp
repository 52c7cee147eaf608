/*
 * Does nothing for a new machine: the function's body is empty.
 */
#include "platform/machine/NewMachine.h"

namespace platform {

void setUpNewMachine() {}

} // namespace platform
