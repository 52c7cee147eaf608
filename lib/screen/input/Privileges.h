#pragma once

// Enables the privileges that are needed for input to programs with more rights. A normal user has none of
// them: the log says so, and input works for the user's own programs.
void AdjustPrivileges();
