#pragma once

#include <chrono>

namespace solvane::ui {

// The process that shows the customer's windows in a session. Returns its exit code: 1 when there is no
// screen, or when another process has the windows of this installation.
int uiMain();

// How long the windows stay open without a main process.
inline constexpr std::chrono::seconds patience(10);

} // namespace solvane::ui
