#pragma once

#include "common/logging/ILogger.h"
#include "common/logging/Metric.h"

namespace common::metrics {

// Sends a component's telemetry events as log records of its logger. Any thread may call it.
class LocalSocketMetricsCollector {
public:
    // The logger must outlive the collector.
    explicit LocalSocketMetricsCollector(ILogger& logger);

    void report(const Metric& metric);
    void reportError(const Metric& metric);

private:
    ILogger& _logger;
};

} // namespace common::metrics
