#pragma once

// Triggers Ctrl+Alt+Del from a program.
// Simulated: a line in the machine's journal.

#include "windef.h"

// Does nothing unless the policy "SoftwareSASGeneration" allows it for the caller: a Windows service or, with
// `asUser`, a program of the user.
void SendSAS(BOOL asUser);
