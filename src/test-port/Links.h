#pragma once

#include <memory>
#include <set>
#include <string>
#include <vector>

#include "common/tasks/ITaskScheduler.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessage.h"

namespace testport {

// A process's links to the client's other processes, and one to the component test that the process does not
// know of. The component test can send messages in the name of another process.
class Links final : public interprocess::IIpcController, private interprocess::IIpcControllerClient {
public:
    Links(std::unique_ptr<interprocess::IIpcController> links, common::ITaskScheduler& scheduler,
          const std::string& name);
    ~Links() override;

    // IIpcController
    bool start() override { return _links->start(); }
    bool send(const helper::ApplicationType& to, const std::string& json) override {
        return _links->send(to, json);
    }
    void connectToService(const std::string& name) override { _links->connectToService(name); }
    void disconnectApplication(const helper::ApplicationType& application, bool now) override {
        _links->disconnectApplication(application, now);
    }
    bool sendSync(const helper::ApplicationType& to, const std::string& json) override {
        return _links->sendSync(to, json);
    }
    void disable() override { _links->disable(); }

    // Stoppable
    bool stop() override;
    bool isStopped() const override { return _links->isStopped(); }

private:
    using Kind = helper::ApplicationType;

    // IIpcControllerClient
    void onIpcListening(const std::string& ownName) override;
    void onIpcClientConnected(const std::string& name) override;
    void onIpcLinkLost(const std::string& name) override;
    void onIpcClientDisconnected(const std::string& name) override;
    void onIpcClientMessageReceived(const Kind& from, const std::string& json) override;
    void onIpcClientSyncMessageReceived(const Kind& from, const std::string& json) override;

    // Handles a message of the component test.
    void obey(const std::string& json);
    void simulate(const interprocess::ipcmessages::DiagCommand& command);
    void handIn(Kind from, const interprocess::ipcmessages::IpcMessage& message);
    void say(const interprocess::ipcmessages::IpcMessage& message);
    bool isLinkedTo(Kind kind) const { return _linked.count(helper::toString(kind)) > 0; }

    const std::unique_ptr<interprocess::IIpcController> _links;
    const std::unique_ptr<common::ITaskQueue> _queue;
    const Kind _own;
    bool _isTestHere = false;
    std::vector<std::string> _untold;
    // The names of the client's processes that are linked.
    std::set<std::string> _linked;
};

} // namespace testport
