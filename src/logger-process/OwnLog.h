#pragma once

#include <string>

namespace loggerprocess {

// The logger process's own log: a few files in getServiceLogFolder. It has all log lines of Qt, from any
// thread, and the warnings and errors of the client's own logger.

// Starts the log and returns the path of its file.
std::string setupOwnLog(const std::string& namePrefix);

constexpr int defaultOwnLogLevel = 2;
// 1 logs everything. 2 leaves out Debug, 3 also Warning, 4 also Error, and 5 also Fatal. Info is written up
// to level 5.
void setOwnLogLevel(int level);

} // namespace loggerprocess
