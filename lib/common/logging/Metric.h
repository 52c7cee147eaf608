#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <string>
#include <variant>

namespace common::metrics {

using MetricValue =
    std::variant<std::uint32_t, std::int32_t, std::int64_t, std::uint64_t, float, double, std::string>;

// In bytes. A text from outside may have megabytes, and many copies wait while the servers are away.
constexpr std::size_t longestText = 100'000;

// A telemetry event in a log record. Without a tag there is none.
struct Metric {
    Metric() = default;
    Metric(std::string tag, std::map<std::string, MetricValue>&& values);

    // tag=t1, n="0", u="abc"
    std::string toString() const;

    std::string tag;
    std::map<std::string, MetricValue> values;
};

} // namespace common::metrics
