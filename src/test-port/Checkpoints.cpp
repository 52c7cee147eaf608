#include "test-port/Checkpoints.h"

#include "common/logging/TelemetryTags.h"
#include "test-port/TestPort.h"

namespace testport {

using namespace common::metrics;
using interprocess::ipcmessages::CheckPointReached;

namespace {

// Whether the metric tells of a process that has started as a Windows service.
bool isStartOfService(const Metric& metric) {
    const auto mode = metric.values.find(names::serviceMode);
    return metric.tag == tags::healthServiceStarting && mode != metric.values.end() &&
           mode->second == MetricValue(std::int32_t{1});
}

} // namespace

void Checkpoints::write(const common::LogRecord& record, int) {
    const auto& metric = record.metric;
    if (metric.tag.empty()) return;
    TestPort::instance().tell(CheckPointReached{metric.tag});
    if (isStartOfService(metric))
        TestPort::instance().tell(CheckPointReached{tags::healthServiceStartingAsAdmin});
}

} // namespace testport
