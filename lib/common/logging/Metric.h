#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <string>
#include <variant>

namespace common::metrics {

using MetricValue =
    std::variant<std::uint32_t, std::int32_t, std::int64_t, std::uint64_t, float, double, std::string>;

// In bytes. What comes from outside may be megabytes long, and waits many times over while the servers are
// away.
constexpr std::size_t longestText = 100'000;

// A telemetry event that travels with a log record. An empty tag means that there is none.
struct Metric {
    Metric() = default;
    Metric(std::string tag, std::map<std::string, MetricValue>&& values);

    // tag=t1, n="0", u="abc"
    std::string toString() const;

    std::string tag;
    std::map<std::string, MetricValue> values;
};

} // namespace common::metrics
