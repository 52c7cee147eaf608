#include "session/SettableParams.h"

#include <algorithm>
#include <cstdint>
#include <iterator>

#include "text/Number.h"

namespace solvane::service {
namespace {

constexpr SettableParam settable[] = {
    {"DrawMouseCursor", 0, 1},
    {"HealthCheckPeriodSec", 1, 86'400},
    {"HeartbeatPeriodInMs", 100, 60'000},
    {"HeartbeatTimeoutInMs", 1000, 600'000},
    {"JingleLogLevel", 0, 9},
    {"Lang"},
    {"LogLevel", 0, 5},
    {"MinimumFrameTime", 1, 10'000},
    {"OnlineLogPeriodInM", 1, 1440},
    {"ScreenCaptureFPS", 1, 60},
    {"UseDarkTheme", 0, 1},
    {"UseDesktopDuplication", 0, 1},
};

bool isLanguage(const std::string& text) {
    constexpr auto characters = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ-_";
    return text.size() >= 2 && text.size() <= 16 && text.find_first_not_of(characters) == std::string::npos;
}

} // namespace

const SettableParam* SettableParam::find(const std::string& key) {
    const auto found = std::find_if(std::begin(settable), std::end(settable),
                                    [&](const SettableParam& param) { return key == param.key; });
    return found == std::end(settable) ? nullptr : found;
}

bool SettableParam::accepts(const std::string& value) const {
    if (most == 0) return isLanguage(value);
    const auto number = text::toNumber<std::int32_t>(value);
    return number && *number >= least && *number <= most;
}

} // namespace solvane::service
