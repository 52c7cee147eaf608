#include <memory>
#include <string>

#include <catch2/catch.hpp>

#include "application/AppHandlerExitCode.h"
#include "application/Application.h"
#include "application/ApplicationHandler.h"
#include "application/RebootParams.h"
#include "common/params/JsonFileParams.h"
#include "support/TestMachine.h"
#include "text/Text.h"

using common::AppHandlerExitCode;

namespace {

// Ends as soon as its main loop runs, if it ever does.
class BriefApplication final : public common::Application {
public:
    BriefApplication(Arguments arguments, common::IParams& params, common::ITaskScheduler& scheduler,
                     bool canStart)
        : Application(std::move(arguments), params),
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
        helper::ApplicationType::Attended,
        [&](const auto& arguments, auto& scheduler, auto& params, auto&&...) {
            return std::make_unique<BriefApplication>(arguments, params, scheduler, canStart);
        });
    CHECK(handler.run() == (canStart ? 0 : 1));
}

TEST_CASE("a launcher's exit codes have names, other numbers none") {
    CHECK(toString(AppHandlerExitCode::Success) == std::string("Success"));
    CHECK(toString(AppHandlerExitCode::UnknownErrorOccurred) == std::string("UnknownErrorOccurred"));
    for (const int other : {-1, 7}) CHECK(toString(AppHandlerExitCode(other)) == std::string());
}

TEST_CASE("that the computer was restarted is remembered beside what the next start needs") {
    const TestMachine machine;
    const auto file = text::toWide((machine.folder() / "params.json").string());
    common::JsonFileParams params(file, common::IParams::AccessLevel::ReadWrite);
    params.setValues({{"PinCode", "012345"}, {"InstallationId", "here"}});
    common::RebootParams reboot(params);
    CHECK_FALSE(reboot.isRebooted());
    CHECK(reboot.chatUrl().empty());

    reboot.setRebooted(true);
    common::JsonFileParams later(file, common::IParams::AccessLevel::ReadWrite);
    CHECK(common::RebootParams(later).isRebooted());
    CHECK(common::RebootParams(later).pinCode() == "012345");
    CHECK(common::RebootParams(later).installationId() == "here");
}
