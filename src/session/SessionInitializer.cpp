#include "session/SessionInitializer.h"

#include <utility>

#include "common/AllowedHosts.h"
#include "common/ParseJson.h"
#include "common/logging/Masking.h"
#include "network/proxy/INetworkConnectivity.h"
#include "text/Text.h"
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
                                       network::INetworkConnectivity& connectivity)
    : _platform(platform), _ipcController(ipcController), _connectivity(connectivity) {
    _messages.on<ProxyPasswordResponse>(ApplicationType::AttendedUi, [this](const auto& response) {
        if (_isAsking && response.from == questionOrigin) onPassword(response);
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
    _query = _platform.createHttpQuery();
    _query->setUrl(websiteUrl + requestPath);
    _query->setOperation(IHttpQuery::Operation::Post);
    _query->setContentType("application/json");
    _query->setBody(requestBody(pin));
    _query->setFinishedHandler([this](bool success) {
        const auto query = std::move(_query);
        onFinished(success, success ? query->responseText() : std::string());
    });
    _query->execute();
    return true;
}

void SessionInitializer::onFinished(bool success, const std::string& reply) {
    if (!success && _platform.getProxyAuthenticator()->isRequestingCredentials()) {
        _isAsking = true;
        return askForPassword();
    }
    if (!success) return fail();
    std::string sessionId, websocketUrl;
    if (!readReply(reply, sessionId, websocketUrl)) {
        // A reply may hold somebody's session: its length is all that a log may know.
        _logger.error("session request failed with bad response: %zu bytes", reply.size());
        return _request.completion(0, {}, {});
    }
    if (!common::isServiceAddress(websocketUrl)) {
        _logger.error("session request failed with forbidden websocket url: '%s'",
                      common::maskUrl(websocketUrl).c_str());
        return _request.completion(0, {}, {});
    }
    _request.completion(created, websocketUrl, sessionId);
}

void SessionInitializer::fail() {
    constexpr int noAnswer = 0;
    _logger.error("session request failed with bad http status: '%d'", noAnswer);
    _request.completion(noAnswer, {}, {});
}

// Whoever is not there yet is asked on coming.
void SessionInitializer::askForPassword() {
    const auto proxy = _platform.getProxyAuthenticator();
    const ProxyPasswordRequest question{proxy->host() + ":" + std::to_string(proxy->port()), questionOrigin};
    _ipcController.sendSync(ApplicationType::AttendedUi, persistence::json_serialize(question));
}

void SessionInitializer::onIpcClientConnected(const std::string& name) {
    if (_isAsking && helper::toApplicationType(name) == ApplicationType::AttendedUi) askForPassword();
}

void SessionInitializer::onPassword(const ProxyPasswordResponse& response) {
    _isAsking = false;
    if (response.cancelled) return fail();
    _platform.getProxyAuthenticator()->setCredentials(response.username, response.password);
    _connectivity.SetProxyCredentials(text::toUtf8(response.username), text::toUtf8(response.password));
    const auto request = _request;
    if (!requestSessionParameters(request.websiteUrl, request.pin, request.completion)) fail();
}

} // namespace solvane::service
