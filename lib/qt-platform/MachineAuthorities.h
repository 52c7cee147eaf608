#pragma once

// Qt knows the authorities of the computer, and has to be told of those that were added to the machine. For
// the Qt thread, before it makes a socket that may need them. The first time takes as long as OpenSSL's own
// start.
void trustMachineAuthorities();
