#pragma once

// Makes Qt trust the authorities of the Windows certificate store. Call it on the Qt thread before a socket
// is made. The first call takes as long as the start of OpenSSL.
void trustMachineAuthorities();
