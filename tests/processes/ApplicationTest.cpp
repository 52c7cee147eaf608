#include <memory>
#include <string>

#include <catch2/catch.hpp>

#include "application/AppHandlerExitCode.h"
#include "application/Application.h"
#include "application/ApplicationHandler.h"
#include "support/TestMachine.h"

using common::AppHandlerExitCode;

namespace {

// Ends as soon as its main loop runs, if it ever does.
class BriefApplication final : public common::Application {
public:
    BriefApplication(common::ITaskScheduler& scheduler, common::IParams& params, bool canStart)
        : Application(params),
          _scheduler(scheduler),
          _queue(scheduler.createTaskQueue("BriefApplication")),
          _canStart(canStart) {}

    bool start() override {
        _queue->push([this] { _scheduler.stop(); });
        return _canStart;
    }

private:
    common::ITaskScheduler& _scheduler;
    const std::unique_ptr<common::ITaskQueue> _queue;
    const bool _canStart;
};

} // namespace

TEST_CASE("a process ends with 1 when its application can't start, and else with 0") {
    const TestMachine machine;
    const bool canStart = GENERATE(false, true);
    common::ApplicationHandler handler(
        {"ApplicationTest", "-RegisteredProcess", "-WorkFolder", machine.folder().string()},
        helper::ApplicationType::Attended, [&](auto& scheduler, auto& params, auto&&...) {
            return std::make_unique<BriefApplication>(scheduler, params, canStart);
        });
    CHECK(handler.run() == (canStart ? 0 : 1));
}

TEST_CASE("a launcher's exit codes have names, other numbers none") {
    CHECK(toString(AppHandlerExitCode::Success) == std::string("Success"));
    CHECK(toString(AppHandlerExitCode::UnknownErrorOccurred) == std::string("UnknownErrorOccurred"));
    for (const int other : {-1, 7}) CHECK(toString(AppHandlerExitCode(other)) == std::string());
}
