#include "remote-control/MonitorList.h"

#include <algorithm>

#include "remote-control/Messages.h"

namespace rc {

bool areMonitorsAway() {
    bool isThere = false;
    const auto find = [](HMONITOR, HDC, RECT*, LPARAM found) -> BOOL {
        *reinterpret_cast<bool*>(found) = true;
        return TRUE;
    };
    return EnumDisplayMonitors(nullptr, nullptr, find, reinterpret_cast<LPARAM>(&isThere)) && !isThere;
}

const MonitorInfo* MonitorList::find(std::int32_t id) const {
    const auto monitor = std::find_if(monitors.begin(), monitors.end(),
                                      [&](const MonitorInfo& candidate) { return candidate.id == id; });
    return monitor == monitors.end() ? nullptr : &*monitor;
}

const MonitorInfo* MonitorList::findSame(const MonitorInfo& other) const {
    const auto common = [&](const MonitorInfo& monitor) -> std::int64_t {
        if (monitor.isAllMonitors != other.isAllMonitors) return 0;
        const auto &a = monitor.rect, &b = other.rect;
        const std::int64_t width = std::min(a.right, b.right) - std::max(a.left, b.left);
        const std::int64_t height = std::min(a.bottom, b.bottom) - std::max(a.top, b.top);
        return width > 0 && height > 0 ? width * height : 0;
    };
    const auto best = std::max_element(monitors.begin(), monitors.end(),
                                       [&](const auto& a, const auto& b) { return common(a) < common(b); });
    return best != monitors.end() && common(*best) > 0 ? &*best : nullptr;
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
            // With a single monitor, the entry for all of them is useless.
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
