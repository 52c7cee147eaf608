#pragma once

#include <string>
#include <vector>

#include "screen/runtime/Rect.h"

// One monitor, or all of them as one, which the library calls the virtual screen.
struct CQDMMonitor {
    enum Flags : DWORD { Valid = 1, Primary = 2, WholeDesktop = 4 };

    CQDMMonitor() = default;
    explicit CQDMMonitor(HMONITOR handle);

    // Looks at it anew. False when there is no such monitor any more.
    bool Refresh();

    bool IsValid() const { return flags & Valid; }
    bool IsPrimary() const { return flags & Primary; }
    bool IsWholeDesktop() const { return flags & WholeDesktop; }

    // Null for the whole desktop.
    HMONITOR handle = nullptr;
    CQDMRect rect;
    CQDMRect workRect;
    // For people.
    std::wstring displayName;
    // For the system.
    std::wstring deviceName;
    DWORD flags = 0;
    DWORD bitsPerPixel = 0;

private:
    bool read();
};

// The same monitor, whatever has become of it.
bool operator==(const CQDMMonitor& a, const CQDMMonitor& b);
inline bool operator!=(const CQDMMonitor& a, const CQDMMonitor& b) {
    return !(a == b);
}
// For sets and maps. Equal monitors come out alike.
struct CQDMMonitorOrder {
    bool operator()(const CQDMMonitor& a, const CQDMMonitor& b) const;
};
struct CQDMMonitorHash {
    std::uint32_t operator()(const CQDMMonitor& monitor) const;
};

// In the system's order, the whole desktop last. Returns their number.
std::size_t QDMEnumerateMonitors(std::vector<CQDMMonitor>& monitors);
// An empty one when there is none.
CQDMMonitor QDMGetPrimaryMonitor();
CQDMMonitor QDMGetVirtualMonitor();
