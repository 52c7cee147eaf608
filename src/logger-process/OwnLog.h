#pragma once

#include <string>

namespace loggerprocess {

// The logger process's log of itself: a few files in getServiceLogFolder, into which goes everything that is
// logged through Qt, on any thread, and what the client's own logger has from Warning on.

// Prepares the log and returns the file in use.
std::string setupOwnLog(const std::string& namePrefix);

constexpr int defaultOwnLogLevel = 2;
// 1 is for everything, 2 leaves out Debug, 3 Warning as well, 4 Error and 5 Fatal. Info is always written up
// to 5.
void setOwnLogLevel(int level);

} // namespace loggerprocess
