#include "screen/server/HealthCheck.h"

#include "common/Folders.h"
#include "common/logging/Logger.h"
#include "screen/display/Monitor.h"
#include "screen/display/Utility.h"
#include "screen/runtime/Files.h"
#include "screen/runtime/OsVersion.h"
#include "screen/runtime/Thread.h"
#include "system/WmiHelper.h"
#include "text/Text.h"

namespace {

// The scale of a screen when the user has not chosen another one.
constexpr DWORD usualDpi = 96;

constexpr const char* companions[] = {
    "QDMFilterHook32.dll", "QDMFilterHook64.dll", "QDMInputHook32.dll",
    "qdmscrhook32.dll",    "qdmscrhook64.dll",    "QDMSupport7x32.dll",
    "QDMSupport7x64.dll",  "QDMSupportM32.exe",   "QDMSupportM64.exe",
};

struct GraphicsAdapter {
    std::string name;
    std::string driverVersion;
};
using GraphicsAdapters = std::vector<GraphicsAdapter>;

// Runs on a thread of its own: the caller's thread may have initialised COM in another mode.
GraphicsAdapters collectGpuInfo() {
    GraphicsAdapters adapters;
    CQDMThread thread(
        "GpuInfoCollectorThread",
        [](void* list) {
            WmiHelper computer(std::make_unique<common::Logger>("ScreenServer"));
            if (!computer.initialize()) return;
            const auto rows = computer.queryValues(L"Win32_VideoController", {L"Name", L"DriverVersion"});
            for (const auto& row : rows) {
                const auto read = [&](std::size_t column) {
                    const bool isKnown = column < row.size() && row[column] != WmiHelper::noValue;
                    return isKnown ? text::toUtf8(row[column]) : "<null>";
                };
                static_cast<GraphicsAdapters*>(list)->push_back({read(0), read(1)});
            }
        },
        &adapters);
    if (thread.Start()) thread.Wait(INFINITE);
    return adapters;
}

std::string toText(const CQDMRect& rect) {
    return "(" + std::to_string(rect.left) + "," + std::to_string(rect.top) + "," +
           std::to_string(rect.right) + "," + std::to_string(rect.bottom) + ")";
}

} // namespace

bool CQDMHealthCheck::Run() const {
    reportGraphics();
    Log(QDMLogLevel::Info, "Operating system: %s.", QDMGetOSName(QDMGetOSVersion()).c_str());
    // Run both checks, so that the log names everything that is missing.
    const bool hasMonitors = checkMonitors();
    return checkCompanions() && hasMonitors;
}

void CQDMHealthCheck::reportGraphics() const {
    for (const auto& [name, version] : collectGpuInfo()) {
        Log(QDMLogLevel::Info, "Display device: %s - version: %s", name.c_str(), version.c_str());
    }
    const auto dpi = CQDMUtility::GetAppliedDpi();
    Log(QDMLogLevel::Info, "System DPI: %u", dpi ? dpi : usualDpi);
}

bool CQDMHealthCheck::checkMonitors() const {
    std::vector<CQDMMonitor> monitors;
    if (QDMEnumerateMonitors(monitors) == 0) {
        Log(QDMLogLevel::Error, "Monitor not found!");
        return false;
    }
    for (std::size_t i = 0; i + 1 < monitors.size(); ++i) {
        const auto& monitor = monitors[i];
        Log(QDMLogLevel::Info, "(%zu)%s Monitor resolution: %s, BitsPerPixel: %u", i,
            monitor.IsPrimary() ? "(primary)" : "", toText(monitor.rect).c_str(), monitor.bitsPerPixel);
    }
    Log(QDMLogLevel::Info, "(%zu) All in one monitor rect: %s", monitors.size() - 1,
        toText(monitors.back().rect).c_str());
    return true;
}

bool CQDMHealthCheck::checkCompanions() const {
    Log(QDMLogLevel::Debug, "Checking lib files");
    bool isComplete = true;
    for (const auto* const name : companions) {
        const auto file = common::util::getModuleDirectory() / name;
        if (QDMFileExists(file)) continue;
        Log(QDMLogLevel::Error, "%s is missing!", file.c_str());
        isComplete = false;
    }
    if (!isComplete) return false;
    // This check would need the driver's programming interface, which this system does not have.
    Log(QDMLogLevel::Debug, "Checking nvidia profile");
    Log(QDMLogLevel::Debug, "Nvidia api not found");
    return true;
}
