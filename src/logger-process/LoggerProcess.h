#pragma once

namespace loggerprocess {

// The process that collects the telemetry events of an installation and uploads them. There is one for each
// installation folder. A second one ends at once. Returns the exit code.
int loggerProcessMain();

} // namespace loggerprocess
