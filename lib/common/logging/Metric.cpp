#include "common/logging/Metric.h"

#include <locale>
#include <sstream>
#include <utility>

namespace common::metrics {

Metric::Metric(std::string metricTag, std::map<std::string, MetricValue>&& metricValues)
    : tag(std::move(metricTag)), values(std::exchange(metricValues, {})) {}

std::string Metric::toString() const {
    std::ostringstream text;
    text.imbue(std::locale::classic());
    text << "tag=" << tag;
    for (const auto& [name, value] : values) {
        text << ", " << name << "=\"";
        std::visit([&](const auto& content) { text << content; }, value);
        text << '"';
    }
    return text.str();
}

} // namespace common::metrics
