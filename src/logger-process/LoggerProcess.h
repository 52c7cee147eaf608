#pragma once

namespace loggerprocess {

// The process that collects the telemetry events of one installation and uploads them. There is one for each
// installation folder; a second one ends at once. Returns the exit code.
int loggerProcessMain();

} // namespace loggerprocess
