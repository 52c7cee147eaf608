#pragma once

// Ctrl+Alt+Del, made by a program.
// Simulated: a line in the machine's journal.

#include "windef.h"

// Does nothing unless the policy "SoftwareSASGeneration" lets the caller: a service, or a program of the
// user (asUser).
void SendSAS(BOOL asUser);
