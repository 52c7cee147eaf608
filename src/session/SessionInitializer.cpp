#include "session/SessionInitializer.h"

#include <algorithm>
#include <utility>

#include "common/AllowedHosts.h"
#include "common/ParseJson.h"
#include "common/logging/Masking.h"
#include "text/json/JsonObjectReader.h"
#include "text/json/JsonObjectWriter.h"

namespace solvane::service {

using helper::ApplicationType;
using interprocess::ipcmessages::ProxyPasswordRequest;
using interprocess::ipcmessages::ProxyPasswordResponse;

namespace {

constexpr char requestPath[] = "/Applet/api/Sessions/v1/InitPrivateSession";
constexpr char questionOrigin[] = "sessionInit";
constexpr int created = 201;

constexpr std::int64_t longestPatienceMs = 60'000;
// Of one request. A new one may get through where the first is stuck.
constexpr std::int64_t longestSilenceMs = 20'000;
constexpr std::int64_t pauseMs = 3000;
// While the customer looks for a proxy's password, the proxy may go out of the way: soon, or never.
constexpr std::int64_t firstPauseForPasswordMs = 5000;
constexpr std::int64_t longestPauseForPasswordMs = 60'000;

// The servers have answered, and would say the same again, or go on without an end.
bool isRefusal(IHttpQuery::Error error) {
    using Error = IHttpQuery::Error;
    return error == Error::OperationCanceledError ||
           (error >= Error::ContentAccessDenied && error <= Error::ProtocolFailure);
}

std::string requestBody(const std::string& pin) {
    rapidjson::Document body(rapidjson::kObjectType);
    persistence::JsonObjectWriter(body, body.GetAllocator())
        .writeString("PrivateCode", pin)
        .writeString("SessionType", "9")
        .writeStringList("SupportedFeatures", {"video", "websocketcommunication"});
    return persistence::toJsonText(body);
}

bool readReply(const std::string& reply, std::string& sessionId, std::string& websocketUrl) {
    rapidjson::Document document;
    return persistence::parseJson(reply, document) && document.IsObject() &&
           persistence::JsonObjectReader(document)
               .readString("SessionId", sessionId)
               .readString("WebsocketUrl", websocketUrl)
               .ok() &&
           !sessionId.empty() && !websocketUrl.empty();
}

} // namespace

SessionInitializer::SessionInitializer(IQtNetworkPlugin& platform,
                                       interprocess::IIpcController& ipcController,
                                       std::unique_ptr<common::ITaskQueue> queue,
                                       std::function<void()> onNoAnswer)
    : _platform(platform),
      _ipcController(ipcController),
      _queue(std::move(queue)),
      _onNoAnswer(std::move(onNoAnswer)) {
    _messages.on<ProxyPasswordResponse>(ApplicationType::AttendedUi, [this](const auto& response) {
        if (response.from == questionOrigin) onPassword(response);
    });
    _ipcController.addObserver(this);
}

SessionInitializer::~SessionInitializer() {
    stop();
}

bool SessionInitializer::stop() {
    if (!Stoppable::stop()) return false;
    _ipcController.removeObserver(this);
    _query.reset();
    _queue->finish([](bool&, std::uint32_t) {}, true);
    return true;
}

bool SessionInitializer::requestSessionParameters(const std::string& websiteUrl, const std::string& pin,
                                                  Completion completion) {
    _logger.info("Requesting session initialization parameters");
    _request = {websiteUrl, pin, std::move(completion)};
    if (websiteUrl.empty()) {
        _logger.error("session request url is empty");
        return false;
    }
    if (!common::isServiceAddress(websiteUrl)) {
        _logger.error("session request url is forbidden: '%s'", common::maskUrl(websiteUrl).c_str());
        return false;
    }
    _queue->push(
        [this, patience = ++_patience](bool&, std::uint32_t) {
            if (patience == _patience) fail();
        },
        longestPatienceMs);
    tryOnce();
    return true;
}

void SessionInitializer::tryOnce() {
    _query = _platform.createHttpQuery();
    _query->setUrl(_request.websiteUrl + requestPath);
    _query->setOperation(IHttpQuery::Operation::Post);
    _query->setContentType("application/json");
    _query->setBody(requestBody(_request.pin));
    _query->setErrorHandler([this](IHttpQuery::Error error) { onError(error); });
    _query->setFinishedHandler([this](bool success) {
        if (success) onReply(std::exchange(_query, nullptr)->responseText());
    });
    _query->execute();
    _queue->push(
        [this, number = ++_try](bool&, std::uint32_t) {
            if (number == _try) onError(IHttpQuery::Error::TimeoutError);
        },
        longestSilenceMs);
}

void SessionInitializer::tryAgainAfter(std::int64_t milliseconds) {
    _queue->push(
        [this, number = ++_try](bool&, std::uint32_t) {
            if (number == _try) tryOnce();
        },
        milliseconds);
}

void SessionInitializer::onError(IHttpQuery::Error error) {
    _query.reset();
    _logger.warning("No answer to the session request: %s", toString(error));
    if (isRefusal(error)) return fail();
    if (!_platform.getProxyAuthenticator()->isRequestingCredentials()) {
        _onNoAnswer();
        return tryAgainAfter(pauseMs);
    }
    if (_isPasswordDeclined) return fail();
    // The customer may take their time.
    ++_patience;
    const auto proxy = _platform.getProxyAuthenticator();
    const auto address = proxy->host() + ":" + std::to_string(proxy->port());
    const bool isAsked = _askingProxy.empty() || error == IHttpQuery::Error::ProxyAuthenticationRequiredError;
    if (isAsked && std::exchange(_askingProxy, address) != address) {
        _pauseForPasswordMs = firstPauseForPasswordMs;
        askForPassword();
    }
    tryAgainAfter(_pauseForPasswordMs);
    _pauseForPasswordMs = std::min(2 * _pauseForPasswordMs, longestPauseForPasswordMs);
}

void SessionInitializer::onReply(const std::string& reply) {
    std::string sessionId, websocketUrl;
    if (!readReply(reply, sessionId, websocketUrl)) {
        // A reply may hold somebody's session: its length is all that a log may know.
        _logger.error("session request failed with bad response: %zu bytes", reply.size());
        return end(0, {}, {});
    }
    if (!common::isServiceAddress(websocketUrl)) {
        _logger.error("session request failed with forbidden websocket url: '%s'",
                      common::maskUrl(websocketUrl).c_str());
        return end(0, {}, {});
    }
    end(created, websocketUrl, sessionId);
}

void SessionInitializer::fail() {
    constexpr int noAnswer = 0;
    _logger.error("session request failed with bad http status: '%d'", noAnswer);
    end(noAnswer, {}, {});
}

void SessionInitializer::end(int status, const std::string& websocketUrl, const std::string& sessionId) {
    _query.reset();
    ++_try;
    ++_patience;
    // The session may have to ask the same, in its own name.
    if (!std::exchange(_askingProxy, {}).empty()) _platform.getProxyAuthenticator()->requestCancelled();
    _request.completion(status, websocketUrl, sessionId);
}

// Whoever is not there yet is asked on coming.
void SessionInitializer::askForPassword() {
    const ProxyPasswordRequest question{_askingProxy, questionOrigin};
    _ipcController.sendSync(ApplicationType::AttendedUi, persistence::json_serialize(question));
}

void SessionInitializer::onIpcClientConnected(const std::string& name) {
    if (!_askingProxy.empty() && helper::toApplicationType(name) == ApplicationType::AttendedUi)
        askForPassword();
}

void SessionInitializer::onPassword(const ProxyPasswordResponse& response) {
    const auto proxy = _platform.getProxyAuthenticator();
    if (response.cancelled) {
        // Perhaps the question has outlived its reason.
        proxy->requestCancelled();
    } else {
        proxy->setCredentials(response.description, response.username, response.password);
    }
    // The way may have become free meanwhile.
    if (std::exchange(_askingProxy, {}).empty()) return;
    _isPasswordDeclined = response.cancelled;
    const auto request = _request;
    if (!requestSessionParameters(request.websiteUrl, request.pin, request.completion)) fail();
}

} // namespace solvane::service
