#pragma once

#include <string>
#include <vector>

// The log that the agent's updater leaves in "service" in the current directory. It has no connection to the
// logger process of its own.
namespace loggerprocess {

bool updaterLogExists();
bool isUpdaterFinished();
// Its lines as log events.
std::vector<std::string> readUpdaterLog();
// Once its events are kept elsewhere, so that they are sent once.
void removeUpdaterLog();

} // namespace loggerprocess
