#include "session/SessionInitializer.h"

#include <algorithm>
#include <utility>

#include "common/AllowedHosts.h"
#include "common/ParseJson.h"
#include "common/logging/Masking.h"
#include "network/proxy/INetworkConnectivity.h"
#include "text/json/JsonObjectReader.h"
#include "text/json/JsonObjectWriter.h"

namespace solvane::service {

using helper::ApplicationType;
using interprocess::ipcmessages::ProxyPasswordRequest;
using interprocess::ipcmessages::ProxyPasswordResponse;
using network::Hindrance;

namespace {

constexpr char requestPath[] = "/Applet/api/Sessions/v1/InitPrivateSession";
constexpr char questionOrigin[] = "sessionInit";

// A new request may get through where the former one is stuck.
constexpr std::int64_t longestSilenceMs = 10'000;
// The pause between two tries grows from the first number to the second.
constexpr std::int64_t shortestPauseMs = 3000, longestPauseMs = 15'000;

// The servers know no session for this PIN, so another try is useless. Denied access is no refusal: it may
// come from a filter on the way.
bool isRefusal(IHttpQuery::Error error) {
    using Error = IHttpQuery::Error;
    return error == Error::ProtocolInvalidOperationError || error == Error::ContentNotFoundError ||
           error == Error::ContentConflictError || error == Error::ContentGoneError;
}

std::string requestBody(const std::string& pin) {
    rapidjson::Document body(rapidjson::kObjectType);
    persistence::JsonObjectWriter(body, body.GetAllocator())
        .write("PrivateCode", pin)
        .write("SessionType", "9")
        .write("SupportedFeatures", std::vector<std::string>{"video", "websocketcommunication"});
    return persistence::toJsonText(body);
}

bool readReply(const std::string& reply, std::string& sessionId, std::string& websocketUrl) {
    rapidjson::Document document;
    return persistence::parseJson(reply, document) && document.IsObject() &&
           persistence::JsonObjectReader(document)
               .read("SessionId", sessionId)
               .read("WebsocketUrl", websocketUrl)
               .ok() &&
           !sessionId.empty() && common::isServiceAddress(websocketUrl);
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
    _queue->finish([] {}, true);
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
    _pauseMs = shortestPauseMs;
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
        [this, number = ++_try] {
            if (number == _try) onError(IHttpQuery::Error::TimeoutError);
        },
        longestSilenceMs);
}

network::INetworkConnectivity& SessionInitializer::way() const {
    return *_platform.getProxyAuthenticator()->connectivity();
}

void SessionInitializer::tryAgain() {
    _query.reset();
    if (way().GetHindrance() == Hindrance::None) way().SetHindrance(Hindrance::Servers);
    _onNoAnswer();
    const auto asking = _platform.getProxyAuthenticator()->openQuestion();
    if (std::exchange(_askingProxy, asking) != asking && !asking.empty()) askForPassword();
    _queue->push(
        [this, number = ++_try] {
            if (number == _try) tryOnce();
        },
        _pauseMs);
    _pauseMs = std::min(2 * _pauseMs, longestPauseMs);
}

void SessionInitializer::onError(IHttpQuery::Error error) {
    _logger.warning("No answer to the session request: %s", toString(error));
    if (!isRefusal(error)) return tryAgain();
    _logger.error("session request failed with bad http status: '0'");
    end({}, {});
}

void SessionInitializer::onReply(const std::string& reply) {
    std::string sessionId, websocketUrl;
    if (readReply(reply, sessionId, websocketUrl)) return end(websocketUrl, sessionId);
    // The reply may hold the secret of a session, so the log has only its length.
    _logger.error("session request failed with bad response: %zu bytes", reply.size());
    tryAgain();
}

void SessionInitializer::end(const std::string& websocketUrl, const std::string& sessionId) {
    _query.reset();
    ++_try;
    // The session asks for the password itself, where it needs one.
    if (!std::exchange(_askingProxy, {}).empty()) _platform.getProxyAuthenticator()->requestCancelled();
    _request.completion(websocketUrl, sessionId);
}

// New windows get the question as well.
void SessionInitializer::askForPassword() {
    const ProxyPasswordRequest question{_askingProxy, questionOrigin};
    _ipcController.sendSync(ApplicationType::AttendedUi, persistence::json_serialize(question));
}

void SessionInitializer::onIpcClientConnected(const std::string& name) {
    if (!_askingProxy.empty() && helper::toApplicationType(name) == ApplicationType::AttendedUi)
        askForPassword();
}

// A customer without the password at hand can open the question again from the chat.
void SessionInitializer::onPassword(const ProxyPasswordResponse& response) {
    if (response.cancelled) return;
    _platform.getProxyAuthenticator()->setCredentials(response.description, response.username,
                                                      response.password);
    // Meanwhile a try may have got through without the password.
    if (std::exchange(_askingProxy, {}).empty()) return;
    _pauseMs = shortestPauseMs;
    tryOnce();
}

} // namespace solvane::service
