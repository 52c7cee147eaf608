#pragma once

namespace solvane::ui {

// The process that shows the customer's windows in a session. Returns its exit code: 1 when there is no
// screen, or when another process has the windows of this installation.
int uiMain();

} // namespace solvane::ui
