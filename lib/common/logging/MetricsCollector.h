#pragma once

#include "common/logging/ILogger.h"
#include "common/logging/Metric.h"

namespace common::metrics {

// Takes a component's telemetry events. Any thread may call it.
class IMetricsCollector {
public:
    virtual ~IMetricsCollector() = default;

    virtual void report(const Metric& metric) = 0;
    virtual void reportError(const Metric& metric) = 0;
    virtual void flush() = 0;
};

// Sends the events as log records of the component's logger.
class LocalSocketMetricsCollector final : public IMetricsCollector {
public:
    // The logger must outlive the collector.
    explicit LocalSocketMetricsCollector(ILogger& logger);

    void report(const Metric& metric) override;
    void reportError(const Metric& metric) override;
    // The logger delivers by itself.
    void flush() override {}

private:
    ILogger& _logger;
};

} // namespace common::metrics
