#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "common/events/Stoppable.h"
#include "common/logging/Logger.h"
#include "common/tasks/ITaskQueue.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessageHandlers.h"
#include "qt-platform/IHttpQuery.h"
#include "qt-platform/IQtNetworkPlugin.h"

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

// Turns the customer's PIN into a session. Servers that don't answer are asked again for a minute: customers
// start the client when their network has just come back. Where a proxy wants a password, the customer is
// asked for it, and the request is made again. Lives on the main thread.
class SessionInitializer final : public ISessionInitializer,
                                 public common::Stoppable,
                                 private interprocess::IIpcControllerClient {
public:
    // The first three must outlive the object. `onNoAnswer` tells that it takes longer.
    SessionInitializer(IQtNetworkPlugin& platform, interprocess::IIpcController& ipcController,
                       std::unique_ptr<common::ITaskQueue> queue, std::function<void()> onNoAnswer);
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

    void tryOnce();
    void tryAgainAfter(std::int64_t milliseconds);
    void onReply(const std::string& reply);
    void onError(IHttpQuery::Error error);
    void fail();
    void end(int status, const std::string& websocketUrl, const std::string& sessionId);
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
    const std::unique_ptr<common::ITaskQueue> _queue;
    const std::function<void()> _onNoAnswer;
    common::Logger _logger{"SessionInitializer"};
    interprocess::IpcMessageHandlers _messages;
    Request _request;
    QtOwned<IHttpQuery> _query;
    // Only the latest try counts, and only the latest end of patience.
    int _try = 0;
    int _patience = 0;
    // Whose password the customer is being asked for; empty when there is no question.
    std::string _askingProxy;
    std::int64_t _pauseForPasswordMs = 0;
    bool _isPasswordDeclined = false;
};

} // namespace solvane::service
