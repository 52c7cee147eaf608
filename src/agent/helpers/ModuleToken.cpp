#include "agent/helpers/ModuleToken.h"

#include <algorithm>
#include <chrono>
#include <exception>
#include <utility>

#include "common/Files.h"
#include "common/Folders.h"
#include "common/params/Parameters.h"
#include "text/Base64.h"
#include "text/json/Json.h"

namespace solvane::unattended {
namespace {

constexpr std::int64_t hour = 3'600'000;
constexpr std::int64_t requestDelay = 31'000;
constexpr std::int64_t answerLimit = 331'000;

constexpr std::int64_t invalid = -1;

std::int64_t now() {
    const auto time = std::chrono::system_clock::now().time_since_epoch();
    return std::chrono::duration_cast<std::chrono::hours>(time).count();
}

std::string decodeUrlSafe(std::string text) {
    std::replace(text.begin(), text.end(), '-', '+');
    std::replace(text.begin(), text.end(), '_', '/');
    const auto bytes = common::util::base64DecodeToBytes(text);
    return {bytes.begin(), bytes.end()};
}

// In hours since 1970. The signature of the token is not checked: the servers do that when a module signs in.
std::int64_t decodeTokenExpiry(const std::string& token, common::ILogger& logger) {
    const auto first = token.find('.');
    const auto second = token.find('.', first + 1);
    if (std::count(token.begin(), token.end(), '.') != 2) {
        logger.error("External device token is not in correct format");
        return invalid;
    }
    rapidjson::Document claims;
    try {
        persistence::readJson(decodeUrlSafe(token.substr(first + 1, second - first - 1)), claims);
    } catch (const std::exception&) {
        claims.SetNull();
    }
    if (!claims.IsObject()) {
        logger.error("External device token decoding failed or invalid json");
        return invalid;
    }
    const auto expiry = claims.FindMember("exp");
    constexpr double secondsInHour = 3600;
    // The parameter holds no larger number.
    const bool isTime = expiry != claims.MemberEnd() && expiry->value.IsNumber() &&
                        expiry->value.GetDouble() >= 0 && expiry->value.GetDouble() / secondsInHour < 1e9;
    if (isTime) return static_cast<std::int64_t>(expiry->value.GetDouble() / secondsInHour);
    logger.error("External device token does not have expiration date");
    return invalid;
}

} // namespace

ModuleToken::ModuleToken(common::IParams& params, common::ITaskQueue& queue, common::ILogger& logger,
                         std::function<void()> request)
    : _params(params),
      _queue(queue),
      _logger(logger),
      _request(std::move(request)),
      _file(common::util::getModuleDirectory() / "externalmodules" / "token.txt") {}

// In whole hours since 1970.
std::int64_t ModuleToken::expiry() const {
    return _params.getInt(param::ExternalModuleTokenExpDate, 0);
}

bool ModuleToken::resume() {
    const auto left = expiry() - now();
    if (left < 1 || !queueTokenRefresh(left - 1)) request();
    return left >= 1;
}

bool ModuleToken::take(const std::string& token) {
    _logger.debug("New token is created for external feature modules.");
    const auto error = common::util::createPrivateDirectory(_file.parent_path());
    if (error || !common::replaceFile(_file, token)) {
        _logger.fatal("Could not pass token to external modules.");
        return false;
    }
    const auto expiry = decodeTokenExpiry(token, _logger);
    if (expiry == invalid) {
        _logger.error("Received token is invalid.");
        return false;
    }
    _logger.debug("External device token received, expires at: %d", static_cast<int>(expiry));
    _params.setValue(param::ExternalModuleTokenExpDate, std::to_string(expiry));
    queueTokenRefresh(expiry - now() - 1);
    return true;
}

bool ModuleToken::queueTokenRefresh(std::int64_t hours) {
    _logger.debug("Queue token refresh task in %d hours.", static_cast<int>(hours));
    if (hours < 1) {
        _logger.error("Token refresh task can not be queued, the delay is smaller than zero.");
        return false;
    }
    if (std::exchange(_isRefreshPending, true)) {
        _logger.warning("Token refresh task is already queued");
        return true;
    }
    _queue.push(
        [this] {
            request();
            _isRefreshPending = false;
        },
        hours * hour, common::ITaskQueue::TaskPriority::Highest);
    return true;
}

void ModuleToken::request() {
    _queue.push([this] { _request(); }, requestDelay);
    _queue.push(
        [this, before = expiry()] {
            // The expiry stays the same if the servers have not answered, even while the old token is valid.
            if (expiry() != before && expiry() - now() >= 1) return;
            _logger.warning("Token response did not arrived in time, requesting again.");
            request();
        },
        answerLimit);
}

} // namespace solvane::unattended
