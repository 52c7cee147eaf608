#pragma once

namespace solvane::unattended {

// The process that removes a company's agent from the computer. It asks a running agent to remove itself, and
// does not wait for it. If the agent does not run, this process removes it.
//
// Returns the exit code.
int unattendedRemoverMain();

} // namespace solvane::unattended
