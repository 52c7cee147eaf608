#include "agent/QuickView.h"

#include "text/json/JsonRecord.h"

namespace solvane::unattended::vdkcommands {

JSON_WRITTEN_RECORD(AccountInfo, accountName, domainName)
JSON_WRITTEN_RECORD(ProcessorUsage, cpuUsageTotal, cpuUsageIdle, cpuUsageSystem, cpuUsageUser)
JSON_WRITTEN_RECORD(PowerStatus, acLineStatus, hasSystemBattery, batteryLifePercent, batteryLifetime,
                    batteryFullLifetime, batterySaver)
JSON_WRITTEN_RECORD(EventLogEntry, timestamp, pid, type, source, description)
JSON_WRITTEN_RECORD(EventView, eventLogs)
JSON_WRITTEN_RECORD(QuickView, trafficInfo, performanceInfo, processorUsage, accountInfo, powerStatus,
                    eventView, operatingEnvironment, memoryUsage, logicalDrives, processes)
JSON_WRITTEN_RECORD(QuickViewHistory, processorUsage, memoryUsage, trafficInfo, powerStatus, logicalDrives)

namespace {

template <typename Payload>
std::string response(const char* type, const Payload& payload) {
    rapidjson::Document document(rapidjson::kObjectType);
    persistence::JsonObjectWriter members(document, document.GetAllocator());
    members.write("type", std::string(type)).write("payload", payload);
    return members.ok() ? persistence::toJsonText(document) : std::string();
}

} // namespace

std::string toJson(const QuickView& view) {
    return response("ResponseQuickViewUpdates", view);
}
std::string toJson(const QuickViewHistory& history) {
    return response("ResponseQuickViewHistory", history);
}

} // namespace solvane::unattended::vdkcommands
