#include "common/logging/MetricsCollector.h"

namespace common::metrics {

LocalSocketMetricsCollector::LocalSocketMetricsCollector(ILogger& logger) : _logger(logger) {}

void LocalSocketMetricsCollector::report(const Metric& metric) {
    _logger.log(ILogger::Level::Info, _logger.fullName(), metric.toString(), metric);
}

void LocalSocketMetricsCollector::reportError(const Metric& metric) {
    _logger.log(ILogger::Level::Error, _logger.fullName(), metric.toString(), metric);
}

} // namespace common::metrics
