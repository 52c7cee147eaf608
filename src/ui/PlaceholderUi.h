#pragma once

namespace solvane::ui {

// Stands in for both user interfaces until they exist, so that the process checker has something to keep
// running: it takes part in the links between processes, writes its log, and ends when it is told to. In a
// session it also plays the customer, see PlaceholderCustomer.h.
int placeholderUiMain();

} // namespace solvane::ui
