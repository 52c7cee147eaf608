#include "remote-control/ScreenCapturerFactory.h"

#include <utility>

#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "common/logging/TelemetryTags.h"
#include "common/params/Parameters.h"
#include "remote-control/ScreenCapturer.h"
#include "remote-control/ScreenCapturerDeskDup.h"
#include "system/OsName.h"

namespace rc::ScreenCapturerFactory {

namespace tags = common::metrics::tags;
using ResultCode = IScreenCapturer::ResultCode;

namespace {

// Exists since Windows 8.
bool hasDesktopDuplication() {
    const auto facts = common::readOsFacts();
    if (!facts) return false;
    const auto& version = facts->version;
    return std::pair(version.dwMajorVersion, version.dwMinorVersion) >= std::pair<DWORD, DWORD>(6, 2);
}

} // namespace

std::unique_ptr<IScreenCapturer> create(common::IParams& params,
                                        const std::function<void(ResultCode)>& onError,
                                        bool useFallbackCapture, const CaptureOptions& options) {
    common::Logger logger("ScreenCapturerFactory");
    common::metrics::LocalSocketMetricsCollector metrics(logger);
    const bool drawCursor = params.getBool(param::DrawMouseCursor, false);
    const int framesPerSecond = params.getInt(param::ScreenCaptureFPS, 30);

    auto result = ResultCode::Success;
    const bool isFirstUsable = !useFallbackCapture && !options.choosesWindows();
    if (params.getBool(param::UseDesktopDuplication, true) && isFirstUsable && hasDesktopDuplication()) {
        auto capturer = std::make_unique<ScreenCapturerDeskDup>(drawCursor, framesPerSecond);
        result = capturer->init();
        if (result == ResultCode::Success) {
            logger.info("Use DesktopDuplication");
            metrics.report({tags::rcsUseDesktopDuplication, {}});
            return capturer;
        }
        logger.warning("Init desktopDuplication failed. %s", IScreenCapturer::resultCodeToString(result));
    }

    // The screen belongs to another user. Only a Windows service may capture it.
    const bool isForbidden =
        result == ResultCode::DuplicationAccessDenied && !params.getBool(param::Service, false);
    if (!isForbidden) {
        auto capturer = std::make_unique<ScreenCapturer>(drawCursor, framesPerSecond, options);
        result = capturer->init();
        if (result == ResultCode::Success) {
            logger.info("Use ScreenServer");
            metrics.report({tags::rcsUseScreenServer, {}});
            return capturer;
        }
    }

    // Without a monitor, each way to capture reports another error.
    if (areMonitorsAway()) result = ResultCode::NoMonitors;
    const auto* const text = IScreenCapturer::resultCodeToString(result);
    logger.error("%s", text);
    metrics.report({tags::rcsCreateScreenCapturerFailed, {{"error", std::string(text)}}});
    onError(result);
    return nullptr;
}

} // namespace rc::ScreenCapturerFactory
