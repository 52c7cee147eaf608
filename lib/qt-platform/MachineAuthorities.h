#pragma once

// Qt knows the authorities of the computer, and has to be told of those that were added to the machine.
void trustMachineAuthorities();
