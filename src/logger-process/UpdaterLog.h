#pragma once

#include <string>
#include <vector>

// The log of the agent's updater. The updater writes it to "service" in the current folder, since it has no
// connection to the logger process.
namespace loggerprocess {

bool updaterLogExists();
bool isUpdaterFinished();
// Returns the lines of the log as events.
std::vector<std::string> readUpdaterLog();
// Call this when the events are stored elsewhere, so that they are not sent twice.
void removeUpdaterLog();

} // namespace loggerprocess
