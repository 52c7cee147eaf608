#pragma once

namespace solvane::unattended {

// The process that removes the agent of one company from the computer, and itself with it. A running agent
// does that on its own: it is told to, and nobody waits for it. Otherwise everything happens here.
//
// Returns its exit code: 1 when nothing of that has begun. Whoever removes the installer's package, and sets
// "msiuninstall", always gets 0, so that the package goes in any case.
int unattendedRemoverMain();

} // namespace solvane::unattended
