#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "common/events/Stoppable.h"
#include "common/logging/Logger.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessageHandlers.h"
#include "qt-platform/IHttpQuery.h"
#include "qt-platform/IQtNetworkPlugin.h"

namespace network {
class INetworkConnectivity;
}

namespace solvane::service {

class ISessionInitializer {
public:
    // 201 with the session, or another status and nothing.
    using Completion =
        std::function<void(int status, const std::string& websocketUrl, const std::string& sessionId)>;

    virtual ~ISessionInitializer() = default;

    // False when it can't be sent; the completion is not called then.
    virtual bool requestSessionParameters(const std::string& websiteUrl, const std::string& pin,
                                          Completion completion) = 0;
};

// Turns the customer's PIN into a session. Where a proxy wants a password, the customer is asked for it, and
// the request is made again. Lives on the main thread.
class SessionInitializer final : public ISessionInitializer,
                                 public common::Stoppable,
                                 private interprocess::IIpcControllerClient {
public:
    // All must outlive the object.
    SessionInitializer(IQtNetworkPlugin& platform, interprocess::IIpcController& ipcController,
                       network::INetworkConnectivity& connectivity);
    ~SessionInitializer() override;

    bool stop() override;
    bool requestSessionParameters(const std::string& websiteUrl, const std::string& pin,
                                  Completion completion) override;

private:
    struct Request {
        std::string websiteUrl;
        std::string pin;
        Completion completion;
    };

    void onFinished(bool success, const std::string& reply);
    void fail();
    void askForPassword();
    void onPassword(const interprocess::ipcmessages::ProxyPasswordResponse& response);

    // IIpcControllerClient
    void onIpcClientConnected(const std::string& name) override;
    void onIpcClientMessageReceived(const helper::ApplicationType& from, const std::string& json) override {
        _messages.handle(from, json, _logger);
    }

    IQtNetworkPlugin& _platform;
    interprocess::IIpcController& _ipcController;
    // The client's other way to the network, which needs the proxy's password too.
    network::INetworkConnectivity& _connectivity;
    common::Logger _logger{"SessionInitializer"};
    interprocess::IpcMessageHandlers _messages;
    Request _request;
    QtOwned<IHttpQuery> _query;
    // The failure is held back until the customer has answered.
    bool _isAsking = false;
};

} // namespace solvane::service
