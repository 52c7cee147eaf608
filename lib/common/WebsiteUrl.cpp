#include "common/WebsiteUrl.h"

#include <string_view>

#include "common/logging/Logger.h"
#include "text/Url.h"

namespace common::util {

std::string generalizeWebsiteUrl(std::string url) {
    static constexpr std::string_view scheme = "https://";
    static constexpr std::string_view iotHost = "devices-iot";
    static constexpr std::string_view host = "devices";

    Logger logger("common::util::generalizeWebsiteUrl");
    if (url.empty()) {
        logger.error("Website url is empty");
        return {};
    }
    if (url.find(scheme) == std::string::npos) url.insert(0, scheme);
    if (const auto found = url.find(iotHost); found != std::string::npos)
        url.replace(found, iotHost.size(), host);
    if (isWebAddress(url)) return url;
    logger.error("Invalid url: %s", url.c_str());
    return {};
}

} // namespace common::util
