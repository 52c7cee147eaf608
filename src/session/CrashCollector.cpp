#include "session/CrashCollector.h"

#include <algorithm>

#include "common/Constants.h"
#include "common/logging/TelemetryTags.h"
#include "common/params/Parameters.h"
#include "system/CrashHandler.h"
#include "text/Number.h"

namespace solvane::service {
namespace {

std::int64_t countFiles(const std::filesystem::path& folder) {
    std::int64_t number = 0;
    std::error_code error, ignored;
    for (std::filesystem::directory_iterator file(folder, error), end; !error && file != end;
         file.increment(error)) {
        number += file->is_regular_file(ignored);
    }
    return number;
}

} // namespace

CrashCollector::CrashCollector(common::IParams& params) : _params(params) {
    std::vector<std::string> names{"LoggerProcess", "UiApplication", "ProcessChecker"};
    const auto type = _params.getValue(param::SessionType);
    if (type == "Attended") {
        names.emplace_back("Service");
    } else if (type == "Unattended") {
        names.insert(names.end(), {"Unattended", "CustomerAttendedApp", "UnattendedUi"});
    } else {
        _logger.warning(
            "Not intended usage of crash collector. It should not be initialized in other types of "
            "processes.");
    }
    for (const auto& name : names) _records.push_back({name, crashReportsOf(name) / "reports"});
}

// The parameter reads LoggerProcess:0-UiApplication:2-.
void CrashCollector::loadCrashCount() {
    const auto text = _params.getValue(param::CrashCount);
    for (auto& record : _records) {
        const auto start = text.find(record.process);
        if (start == std::string::npos) {
            return _logger.error(
                "Could not load crash count, incorrect params entry format. Invalid start index.");
        }
        const auto end = text.find('-', start);
        if (end == std::string::npos) {
            return _logger.error(
                "Could not load crash count, incorrect params entry format. Invalid end index.");
        }
        const auto first = std::min(start + record.process.size() + 1, end);
        const auto count = text.substr(first, end - first);
        if (const auto number = text::toNumber<std::int64_t>(count)) {
            record.count = *number;
        } else {
            _logger.error("Could not deserialize crash count. %s", count.c_str());
        }
    }
}

void CrashCollector::storeCrashCount() {
    updateCounts();
    std::string text;
    for (const auto& record : _records) text += record.process + ':' + std::to_string(record.count) + '-';
    _params.setValue(param::CrashCount, text);
}

void CrashCollector::updateCounts() {
    for (auto& record : _records) record.count = countFiles(record.reports) - record.count;
}

void CrashCollector::sendCrashCount() {
    _logger.debug("Send crash count");
    updateCounts();
    std::map<std::string, common::metrics::MetricValue> values{
        {common::metrics::names::version, common::clientVersion}};
    for (const auto& record : _records) values[record.process + common::crashCountEnding] = record.count;
    _metrics.report({common::metrics::tags::healthSessionQuitCrashCount, std::move(values)});
}

} // namespace solvane::service
