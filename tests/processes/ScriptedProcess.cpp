// A main process or a user interface in the hands of a test, which puts it in the place of the real one. Once
// it is linked to the process checker, it does what its script says, a file of its name beside it:
//   say JSON    sends a message to the process checker
//   deaf        from now on requests to quit are ignored
// It deletes the script first, so that its successor is an ordinary one.

#include <chrono>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>

#include "common/CommandLine.h"
#include "common/Folders.h"
#include "common/logging/FileSink.h"
#include "common/logging/Logger.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "interprocess/IpcLocalSocketController.h"
#include "interprocess/IpcMessage.h"
#include "qt-platform/QtCorePlatform.h"
#include "text/Text.h"

using helper::ApplicationType;

namespace {

class ScriptedProcess final : public interprocess::IIpcControllerClient {
public:
    ScriptedProcess(common::ITaskScheduler& scheduler, interprocess::IIpcController& links)
        : _scheduler(scheduler), _links(links) {}

    void onIpcClientConnected(const std::string& name) override {
        if (name != helper::toString(ApplicationType::ProcessChecker)) return;
        const auto path = common::util::getModulePath().replace_extension("script");
        std::ifstream script(path);
        std::filesystem::remove(path);
        for (std::string order, message; script >> order;) {
            _logger.info("Order: %s", order.c_str());
            if (order == "say" && std::getline(script >> std::ws, message)) {
                _links.sendSync(ApplicationType::ProcessChecker, message);
            } else if (order == "deaf") {
                _isDeaf = true;
            }
        }
    }

    void onIpcClientMessageReceived(const ApplicationType&, const std::string& json) override {
        const auto message = persistence::json_deserialize(json);
        if (!message || !std::holds_alternative<interprocess::ipcmessages::QuitRequest>(*message)) return;
        _logger.info(_isDeaf ? "Asked to quit, and ignoring it" : "Asked to quit");
        if (!_isDeaf) _scheduler.stop();
    }

private:
    common::ITaskScheduler& _scheduler;
    interprocess::IIpcController& _links;
    common::Logger _logger{"ScriptedProcess"};
    bool _isDeaf = false;
};

// The one whose file it runs from.
ApplicationType ownKind() {
    const auto file = text::toWide(common::util::getModulePath().filename().string());
    for (const auto kind : {ApplicationType::AttendedUi, ApplicationType::Unattended}) {
        if (file == helper::GetExecutableName(kind)) return kind;
    }
    return ApplicationType::Attended;
}

} // namespace

int main() {
    const auto arguments = common::util::getCommandLineArguments();
    const std::shared_ptr<common::ITaskScheduler> scheduler = common::TaskSchedulerWin::create(
        std::make_unique<common::Logger>("TaskScheduler"), std::chrono::milliseconds(1));
    QtCorePlatform platform(scheduler.get(), nullptr, arguments.front());
    common::Logger::init("ScriptedProcess", common::ILogger::Level::Info);
    common::addFileSink(arguments.front(), {});

    // Without parameters, an installation has no id.
    interprocess::IpcLocalSocketController links(helper::toString(ownKind()), "", *scheduler, &platform,
                                                 std::make_unique<common::Logger>("Links"));
    ScriptedProcess process(*scheduler, links);
    links.addObserver(&process);
    links.start();
    scheduler->run(arguments);
    links.removeObserver(&process);
    links.stop();
    common::Logger::shutdown();
    return 0;
}
