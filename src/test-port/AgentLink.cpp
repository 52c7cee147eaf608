#include "test-port/AgentLink.h"

#include <utility>

#include "common/logging/Logger.h"
#include "connection/ConnectionController.h"
#include "connection/WebSocketConnection.h"
#include "qt-platform/QtCorePlatform.h"
#include "test-port/TestPort.h"

namespace testport {

using interprocess::ipcmessages::MockConnectionRequest;
using interprocess::ipcmessages::MockUnattendedConnectionMessage;

namespace {

class Connection final : public common::WebSocketConnection {
public:
    Connection(QtCorePlatform& platform, helper::ApplicationType agent)
        : WebSocketConnection(platform, std::make_unique<common::Logger>("WebSocketConnection")),
          _agent(agent) {}

    void connect(const std::string& url) override {
        TestPort::instance().tell(MockConnectionRequest{_agent, url});
        WebSocketConnection::connect(url);
    }

private:
    const helper::ApplicationType _agent;
};

class AgentLink final : public common::ConnectionController {
public:
    AgentLink(common::ITaskScheduler& scheduler, std::unique_ptr<common::IConnection> connection)
        : ConnectionController(scheduler.createTaskQueue("ConnectionController"), std::move(connection),
                               std::make_unique<common::Logger>("ConnectionController")) {
        TestPort::instance().on<MockUnattendedConnectionMessage>(
            [this](const MockUnattendedConnectionMessage& message) {
                if (auto* const owner = delegate()) owner->onMessage(message.message);
            });
    }
    ~AgentLink() override {
        TestPort::instance().on<MockUnattendedConnectionMessage>([](const auto&) {});
    }
};

} // namespace

std::unique_ptr<common::IConnectionController> createAgentLink(common::ITaskScheduler& scheduler,
                                                               QtCorePlatform& platform,
                                                               helper::ApplicationType agent) {
    return std::make_unique<AgentLink>(scheduler, std::make_unique<Connection>(platform, agent));
}

} // namespace testport
