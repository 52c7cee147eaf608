#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "wingdi.h"

namespace rc {

// A monitor, with its place on the desktop.
struct MonitorInfo {
    std::int32_t id = 0;
    // UTF-8.
    std::string name;
    RECT rect{};
    bool isPrimary = false;
    // This entry means all monitors together.
    bool isAllMonitors = false;
};

struct ScreenSharingRect {
    std::int32_t monitorId = 0;
    RECT rect{};
};

// The primary monitor is the first one, and the entry for all monitors the last one.
struct MonitorList {
    std::vector<MonitorInfo> monitors;
    // -1 when no monitor is selected.
    std::int32_t selectedMonitorId = -1;

    const MonitorInfo* find(std::int32_t id) const;
    // Finds a monitor of another list, which may have another number there. It is the one that covers the
    // largest part of the same place.
    const MonitorInfo* findSame(const MonitorInfo& other) const;
    // The list as a message for the technician's page.
    std::string serialize() const;
};

// Whether the computer has a screen, but no active monitor at the moment.
bool areMonitorsAway();

} // namespace rc
