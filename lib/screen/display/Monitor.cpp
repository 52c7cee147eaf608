#include "screen/display/Monitor.h"

#include <algorithm>
#include <functional>
#include <tuple>

#include "screen/runtime/Log.h"
#include "screen/runtime/Results.h"
#include "text/Text.h"

namespace {

constexpr auto desktopDevice = L"DISPLAY";

auto keyOf(const CQDMMonitor& monitor) {
    return std::make_tuple(reinterpret_cast<ULONG_PTR>(monitor.handle), monitor.IsWholeDesktop());
}

CQDMMonitor findMonitor(CQDMMonitor::Flags flag) {
    std::vector<CQDMMonitor> monitors;
    QDMEnumerateMonitors(monitors);
    const auto found = std::find_if(monitors.begin(), monitors.end(),
                                    [&](const CQDMMonitor& monitor) { return monitor.flags & flag; });
    return found == monitors.end() ? CQDMMonitor() : *found;
}

} // namespace

bool operator==(const CQDMMonitor& a, const CQDMMonitor& b) {
    return keyOf(a) == keyOf(b);
}

bool CQDMMonitorOrder::operator()(const CQDMMonitor& a, const CQDMMonitor& b) const {
    return keyOf(a) < keyOf(b);
}

std::uint32_t CQDMMonitorHash::operator()(const CQDMMonitor& monitor) const {
    const auto [handle, isWholeDesktop] = keyOf(monitor);
    return (17 * 31 + static_cast<std::uint32_t>(handle)) * 31 + isWholeDesktop;
}

CQDMMonitor::CQDMMonitor(HMONITOR handle) : handle(handle) {
    Refresh();
}

bool CQDMMonitor::Refresh() {
    if (IsWholeDesktop()) {
        *this = QDMGetVirtualMonitor();
    } else {
        flags = read() ? flags | Valid : flags & ~Valid;
    }
    return IsValid();
}

bool CQDMMonitor::read() {
    if (!handle) return false;
    MONITORINFOEXW about{};
    about.cbSize = sizeof about;
    if (!GetMonitorInfoW(handle, &about)) {
        QDMLog(QDMLogLevel::Warning, "ScrSrv", "", "Failed to call GetMonitorInfoW on %p, the error is %s",
               handle, QDMGetLastErrorText().c_str());
        return false;
    }
    deviceName = about.szDevice;

    DISPLAY_DEVICEW adapter{};
    adapter.cb = sizeof adapter;
    for (DWORD i = 0; EnumDisplayDevicesW(nullptr, i, &adapter, 0); ++i) {
        if (adapter.DeviceName != deviceName) continue;
        if (!(adapter.StateFlags & DISPLAY_DEVICE_ATTACHED_TO_DESKTOP) ||
            adapter.StateFlags & DISPLAY_DEVICE_MIRRORING_DRIVER) {
            return false;
        }
        DISPLAY_DEVICEW monitor{};
        monitor.cb = sizeof monitor;
        for (DWORD j = 0; EnumDisplayDevicesW(adapter.DeviceName, j, &monitor, 0); ++j) {
            if (monitor.StateFlags & DISPLAY_DEVICE_ATTACHED) displayName = monitor.DeviceString;
        }
        break;
    }

    rect = about.rcMonitor;
    workRect = about.rcWork;
    flags = about.dwFlags & MONITORINFOF_PRIMARY ? flags | Primary : flags & ~Primary;
    DEVMODEW settings{};
    settings.dmSize = sizeof settings;
    if (!EnumDisplaySettingsW(deviceName.c_str(), ENUM_CURRENT_SETTINGS, &settings)) return false;
    bitsPerPixel = settings.dmBitsPerPel;
    // The real pixels. For programs without DPI support, other functions return scaled ones.
    const auto [x, y] = settings.dmPosition;
    rect = {x, y, x + static_cast<LONG>(settings.dmPelsWidth), y + static_cast<LONG>(settings.dmPelsHeight)};
    return true;
}

std::size_t QDMEnumerateMonitors(std::vector<CQDMMonitor>& monitors) {
    monitors.clear();
    const auto add = [](HMONITOR handle, HDC, RECT*, LPARAM list) -> BOOL {
        const CQDMMonitor monitor(handle);
        if (monitor.IsValid()) reinterpret_cast<std::vector<CQDMMonitor>*>(list)->push_back(monitor);
        return TRUE;
    };
    constexpr auto facility = "CQDMMonitor";
    if (!EnumDisplayMonitors(nullptr, nullptr, add, reinterpret_cast<LPARAM>(&monitors))) {
        QDMLog(QDMLogLevel::Error, "ScrSrv", facility, "EnumDisplayMonitors failed, last error code is: %s",
               QDMGetLastErrorText().c_str());
    }
    if (monitors.empty()) {
        QDMLog(QDMLogLevel::Warning, "ScrSrv", facility, "Failed to enumerate monitors! No monitors found!");
        return 0;
    }

    CQDMMonitor all;
    all.rect = monitors.front().rect;
    all.displayName = L"DISPLAY-Virtual";
    all.deviceName = desktopDevice;
    all.flags = CQDMMonitor::Valid | CQDMMonitor::WholeDesktop;
    for (const auto& monitor : monitors) {
        all.rect.Extend(monitor.rect, false);
        all.bitsPerPixel = std::max(all.bitsPerPixel, monitor.bitsPerPixel);
    }
    all.workRect = all.rect;
    monitors.push_back(std::move(all));
    return monitors.size();
}

CQDMMonitor QDMGetPrimaryMonitor() {
    return findMonitor(CQDMMonitor::Primary);
}

CQDMMonitor QDMGetVirtualMonitor() {
    return findMonitor(CQDMMonitor::WholeDesktop);
}
