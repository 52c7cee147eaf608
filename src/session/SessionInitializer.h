#pragma once

#include <functional>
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

// Asks the servers for the session of the customer's PIN, again and again until they answer. Where a proxy
// needs a password, the customer is asked for it. Lives on the main thread.
class SessionInitializer final : public common::Stoppable, private interprocess::IIpcControllerClient {
public:
    // Both are empty when the servers know no session for this PIN.
    using Completion = std::function<void(const std::string& websocketUrl, const std::string& sessionId)>;

    // The first two must outlive the object. `onNoAnswer` is called after each try without an answer.
    SessionInitializer(IQtNetworkPlugin& platform, interprocess::IIpcController& ipcController,
                       std::unique_ptr<common::ITaskQueue> queue, std::function<void()> onNoAnswer);
    ~SessionInitializer() override;

    bool stop() override;
    // False when it can't be sent; the completion is not called then.
    bool requestSessionParameters(const std::string& websiteUrl, const std::string& pin,
                                  Completion completion);

private:
    struct Request {
        std::string websiteUrl;
        std::string pin;
        Completion completion;
    };

    network::INetworkConnectivity& way() const;
    void tryOnce();
    void tryAgain();
    void onReply(const std::string& reply);
    void onError(IHttpQuery::Error error);
    void end(const std::string& websocketUrl, const std::string& sessionId);
    void askForPassword();
    void onPassword(const interprocess::ipcmessages::ProxyPasswordResponse& response);

    // IIpcControllerClient
    void onIpcClientConnected(const std::string& name) override;
    void onIpcClientMessageReceived(const helper::ApplicationType& from, const std::string& json) override {
        _messages.handle(from, json, _logger);
    }

    IQtNetworkPlugin& _platform;
    interprocess::IIpcController& _ipcController;
    const std::unique_ptr<common::ITaskQueue> _queue;
    const std::function<void()> _onNoAnswer;
    common::Logger _logger{"SessionInitializer"};
    interprocess::IpcMessageHandlers _messages;
    Request _request;
    QtOwned<IHttpQuery> _query;
    // The number of the latest try. Answers to former ones are ignored.
    int _try = 0;
    std::int64_t _pauseMs = 0;
    // The proxy whose password the customer is being asked for. Empty without a question.
    std::string _askingProxy;
};

} // namespace solvane::service
