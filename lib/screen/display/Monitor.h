#pragma once

#include <string>
#include <vector>

#include "screen/runtime/Rect.h"

// One monitor, or the whole desktop, which the library calls the virtual screen.
struct CQDMMonitor {
    enum Flags : DWORD { Valid = 1, Primary = 2, WholeDesktop = 4 };

    CQDMMonitor() = default;
    explicit CQDMMonitor(HMONITOR handle);

    // Reads the monitor's data again. Returns false when the monitor is gone.
    bool Refresh();

    bool IsValid() const { return flags & Valid; }
    bool IsPrimary() const { return flags & Primary; }
    bool IsWholeDesktop() const { return flags & WholeDesktop; }

    // Null for the whole desktop.
    HMONITOR handle = nullptr;
    CQDMRect rect;
    CQDMRect workRect;
    // The name to show to people.
    std::wstring displayName;
    // The name that Windows uses.
    std::wstring deviceName;
    DWORD flags = 0;
    DWORD bitsPerPixel = 0;

private:
    bool read();
};

// Equal means the same monitor, also when its place or size has changed.
bool operator==(const CQDMMonitor& a, const CQDMMonitor& b);
inline bool operator!=(const CQDMMonitor& a, const CQDMMonitor& b) {
    return !(a == b);
}
// The order for sets and maps. It treats equal monitors as one.
struct CQDMMonitorOrder {
    bool operator()(const CQDMMonitor& a, const CQDMMonitor& b) const;
};
struct CQDMMonitorHash {
    std::uint32_t operator()(const CQDMMonitor& monitor) const;
};

// Lists all monitors in the order of Windows, and the whole desktop as the last one. Returns their number.
std::size_t QDMEnumerateMonitors(std::vector<CQDMMonitor>& monitors);
// Empty when there is no monitor.
CQDMMonitor QDMGetPrimaryMonitor();
CQDMMonitor QDMGetVirtualMonitor();
