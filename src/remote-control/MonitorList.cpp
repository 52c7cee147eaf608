#include "remote-control/MonitorList.h"

#include <algorithm>

#include "remote-control/Messages.h"

namespace rc {

const MonitorInfo* MonitorList::find(std::int32_t id) const {
    const auto monitor = std::find_if(monitors.begin(), monitors.end(),
                                      [&](const MonitorInfo& candidate) { return candidate.id == id; });
    return monitor == monitors.end() ? nullptr : &*monitor;
}

std::string MonitorList::serialize() const {
    flatbuffers::FlatBufferBuilder builder;
    const auto rectOf = [&](const MonitorInfo& monitor) {
        const auto& [left, top, right, bottom] = monitor.rect;
        return datachannel::CreateRect(builder, left, top, right, bottom);
    };

    std::vector<flatbuffers::Offset<datachannel::Monitor>> entries;
    flatbuffers::Offset<datachannel::AllMonitors> all;
    std::int32_t primary = -1;
    for (const auto& monitor : monitors) {
        if (monitor.isAllMonitors) {
            all = datachannel::CreateAllMonitors(builder, monitor.id, rectOf(monitor));
            // With a single monitor there is no choice.
            if (monitors.size() < 3) continue;
        } else if (monitor.isPrimary) {
            primary = monitor.id;
        }
        const auto name = builder.CreateString(monitor.isAllMonitors ? "All monitor" : monitor.name);
        entries.push_back(datachannel::CreateMonitor(builder, monitor.id, name, rectOf(monitor)));
    }
    return finish(builder, datachannel::CreateMonitorList(builder, builder.CreateVector(entries), all,
                                                          primary, selectedMonitorId));
}

} // namespace rc
