#pragma once

// Takes the rights that its account has to reach every program on the desktop, also those of the system. An
// ordinary user has none of them, and plays on all the same; the log tells.
void AdjustPrivileges();
