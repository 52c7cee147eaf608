#include "screen/server/HealthCheck.h"

#include "common/Folders.h"
#include "screen/display/Monitor.h"

namespace {

constexpr const char* companions[] = {
    "QDMFilterHook32.dll", "QDMFilterHook64.dll", "QDMInputHook32.dll",
    "qdmscrhook32.dll",    "qdmscrhook64.dll",    "QDMSupport7x32.dll",
    "QDMSupport7x64.dll",  "QDMSupportM32.exe",   "QDMSupportM64.exe",
};

std::string toText(const CQDMRect& rect) {
    return "(" + std::to_string(rect.left) + "," + std::to_string(rect.top) + "," +
           std::to_string(rect.right) + "," + std::to_string(rect.bottom) + ")";
}

} // namespace

bool CQDMHealthCheck::Run() const {
    // Both, so that the log names everything that is missing.
    const bool hasMonitors = checkMonitors();
    return checkCompanions() && hasMonitors;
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
        if (std::filesystem::exists(file)) continue;
        Log(QDMLogLevel::Error, "%s is missing!", file.c_str());
        isComplete = false;
    }
    return isComplete;
}
