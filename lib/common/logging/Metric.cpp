#include "common/logging/Metric.h"

#include <locale>
#include <sstream>
#include <utility>

#include "text/Text.h"

namespace common::metrics {

Metric::Metric(std::string metricTag, std::map<std::string, MetricValue>&& metricValues)
    : tag(std::move(metricTag)), values(std::exchange(metricValues, {})) {
    for (auto& [name, value] : values) {
        if (auto* const content = std::get_if<std::string>(&value))
            content->resize(text::beginningOf(*content, longestText).size());
    }
}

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
