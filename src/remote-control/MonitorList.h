#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "wingdi.h"

namespace rc {

// On the desktop, which all monitors share.
struct MonitorInfo {
    std::int32_t id = 0;
    // UTF-8.
    std::string name;
    RECT rect{};
    bool isPrimary = false;
    // Stands for all monitors together.
    bool isAllMonitors = false;
};

struct ScreenSharingRect {
    std::int32_t monitorId = 0;
    RECT rect{};
};

// The primary monitor first, the entry for all of them last.
struct MonitorList {
    std::vector<MonitorInfo> monitors;
    // -1 when none is.
    std::int32_t selectedMonitorId = -1;

    const MonitorInfo* find(std::int32_t id) const;
    // What another list has under another number: the one that covers most of that place.
    const MonitorInfo* findSame(const MonitorInfo& other) const;
    // As a message for the technician's page.
    std::string serialize() const;
};

// The computer has a screen, and just now no monitor shows it.
bool areMonitorsAway();

} // namespace rc
