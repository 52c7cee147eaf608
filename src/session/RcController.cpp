#include "session/RcController.h"

#include <rapidjson/document.h>

#include <tuple>

#include "common/Constants.h"
#include "common/ParseJson.h"
#include "common/logging/TelemetryTags.h"

namespace solvane::service {

using namespace interprocess::ipcmessages;

namespace {

bool isOffer(const std::string& signal) {
    rapidjson::Document document;
    if (!persistence::parseJson(signal, document) || !document.IsObject()) return false;
    const auto type = document.FindMember("type");
    return type != document.MemberEnd() && type->value.IsString() && type->value == "offer";
}

} // namespace

RcController::RcController(ISessionController& session, Router router)
    : _session(session), _router(std::move(router)) {
    _session.addObserver(this);
}

RcController::~RcController() {
    _session.removeObserver(this);
}

void RcController::startRemoteControl() {
    sendProxy();
    _router(StartRemoteControlRequest{});
}

void RcController::onSessionControllerConnected(const std::string& proxyHost, std::uint16_t proxyPort,
                                                const std::string& proxyUser,
                                                const std::string& proxyPassword) {
    const auto asTuple = [](const ProxyInfo& proxy) {
        return std::tie(proxy.address, proxy.port, proxy.user, proxy.password);
    };
    const ProxyInfo proxy{proxyHost, proxyPort, proxyUser, proxyPassword};
    if (asTuple(proxy) == asTuple(_proxy)) {
        _logger.debug("ProxyInfo is up-to-date and won't be sent");
        return;
    }
    _logger.debug("ProxyInfo updated");
    _proxy = proxy;
    sendProxy();
}

void RcController::sendProxy() {
    if (_proxy.address.empty() || _proxy.port == 0) {
        _logger.debug("ProxyInfo is empty and won't be sent");
        return;
    }
    _logger.info("Sending proxy info");
    _router(_proxy);
}

void RcController::onSessionControllerMediaMessage(const std::string& signal) {
    if (isOffer(signal)) {
        _metrics.report({common::metrics::tags::healthMediaOfferReceived,
                         {{common::metrics::names::version, std::string(common::clientVersion)}}});
    }
    // Passed on unread: the media library checks it.
    _router(MediaOffer{signal});
}

void RcController::onSessionControllerPickedUp() {
    _logger.debug("solvane::service::RcController::onSessionControllerPickedUp");
    _router(ConsoleStateChangedRequest{ConsoleStateChangedRequest::State::PickedUp});
}

void RcController::onSessionControllerHold() {
    _logger.debug("solvane::service::RcController::onSessionControllerHold");
    _router(ConsoleStateChangedRequest{ConsoleStateChangedRequest::State::OnHold});
}

void RcController::onSessionControllerForcePasteRequest() {
    _logger.debug("solvane::service::RcController::onSessionControllerForcePasteRequest");
    _router(ForcePasteRequest{});
}

void RcController::onSessionControllerInputFailStateRequest() {
    _router(InputFailStateRequest{});
}

void RcController::onSessionControllerStartScreenBlanking() {
    _logger.debug("solvane::service::RcController::onSessionControllerStartScreenBlanking");
    _router(ScreenBlankingCommand{ScreenBlankingCommand::Command::Start});
}

void RcController::onSessionControllerStopScreenBlanking() {
    _logger.debug("solvane::service::RcController::onSessionControllerStopScreenBlanking");
    _router(ScreenBlankingCommand{ScreenBlankingCommand::Command::Stop});
}

} // namespace solvane::service
