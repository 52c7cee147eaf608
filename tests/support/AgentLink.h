#pragma once

#include <memory>
#include <utility>

#include "agent/ApiEndpointCalls.h"
#include "agent/AppletCache.h"
#include "agent/AppletController.h"
#include "agent/SessionController.h"
#include "agent/UnattendedUpdateController.h"
#include "agent/helpers/Helpers.h"
#include "common/params/ComputerParams.h"
#include "common/params/Parameters.h"
#include "connection/Downloader.h"
#include "interprocess/IpcLocalSocketController.h"
#include "support/ServerProcess.h"
#include "support/TestPlatform.h"

// Makes all pauses shorter by a factor. With 0, there are no pauses.
class HastyScheduler final : public common::ITaskScheduler {
public:
    HastyScheduler(common::ITaskScheduler& scheduler, std::int64_t haste)
        : _scheduler(scheduler), _haste(haste) {}

    std::unique_ptr<common::ITaskQueue> createTaskQueue(const std::string& name) override {
        return std::make_unique<Queue>(_scheduler.createTaskQueue(name), _haste);
    }
    int run() override { return _scheduler.run(); }
    void stop() override { _scheduler.stop(); }
    void runWhile(const common::ITaskQueue::Condition& condition) override { _scheduler.runWhile(condition); }
    void runTasks(const std::string& queue, bool ignoreDelay) override {
        _scheduler.runTasks(queue, ignoreDelay);
    }
    std::size_t taskCount() const override { return _scheduler.taskCount(); }
    common::IMainLoop& mainLoop() override { return _scheduler.mainLoop(); }

private:
    class Queue final : public common::ITaskQueue {
    public:
        Queue(std::unique_ptr<ITaskQueue> queue, std::int64_t haste)
            : _queue(std::move(queue)), _haste(haste) {}

        std::string name() const override { return _queue->name(); }
        std::uint32_t push(Task task, TaskPriority priority) override {
            return _queue->push(std::move(task), priority);
        }
        std::uint32_t push(Task task, std::int64_t delayMs, TaskPriority priority) override {
            if (_haste == 0) return _queue->push(std::move(task), priority);
            return _queue->push(std::move(task), delayMs / _haste, priority);
        }
        void runNow(const Condition& condition, bool ignoreDelay) override {
            _queue->runNow(condition, ignoreDelay);
        }
        void finish(Task finalTask, bool drop) override { _queue->finish(std::move(finalTask), drop); }
        bool hasTasks() const override { return _queue->hasTasks(); }
        void assertOnNextPush() override { _queue->assertOnNextPush(); }

    private:
        const std::unique_ptr<ITaskQueue> _queue;
        const std::int64_t _haste;
    };

    common::ITaskScheduler& _scheduler;
    const std::int64_t _haste;
};

// The agent's link to the servers, in the process of the test and without the rest of the agent. It connects
// to real servers.
class AgentLink {
    struct NoTray final : solvane::unattended::IUserInterfaceController {
        bool send(const interprocess::ipcmessages::IpcMessage&) override { return true; }
        bool sendSync(const interprocess::ipcmessages::IpcMessage&) override { return true; }
    };

public:
    // How much shorter the agent's pauses are, and the pauses between its connections.
    explicit AgentLink(std::int64_t haste = 1, std::int64_t connectionHaste = 1)
        : _own(platform.scheduler(), haste), _connections(platform.scheduler(), connectionHaste) {
        trustAuthority();
        params.setValue(param::CompanyToken, "company-token");
        controller.emplace(_own, params, _links, _tray, makeParts());
    }

    TestPlatform platform;
    common::ComputerParams params;

private:
    solvane::unattended::SessionController::Parts makeParts() {
        using namespace solvane::unattended;
        auto& scheduler = platform.scheduler();
        const auto downloader = [&] {
            return common::Downloader::create(scheduler.createTaskQueue("Downloader"), *platform);
        };
        SessionController::Parts parts;
        parts.link = common::createConnectionController(_logger, _connections, *platform,
                                                        helper::ApplicationType::Unattended);
        parts.calls = std::make_unique<ApiEndpointCalls>(*platform);
        parts.applets = std::make_unique<AppletController>(
            params, scheduler.createTaskQueue("AppletController"), downloader(), _tray);
        parts.updates =
            std::make_unique<UnattendedUpdateController>(scheduler.createTaskQueue("Updates"), downloader());
        parts.helpers = makeHelpers(scheduler, params, *platform);
        return parts;
    }

    common::Logger _logger{"AgentLink"};
    HastyScheduler _own, _connections;
    interprocess::IpcLocalSocketController _links{"Unattended", "test", platform.scheduler(), &*platform,
                                                  std::make_unique<common::Logger>("Links")};
    NoTray _tray;

public:
    std::optional<solvane::unattended::SessionController> controller;
};
