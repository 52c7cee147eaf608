// A main process that says to the customer's windows what a test says: each line of its input is a message
// for them, and each line of its output one of theirs.

#include <unistd.h>

#include <iostream>
#include <thread>

#include "common/CommandLine.h"
#include "common/logging/FileSink.h"
#include "common/logging/Logger.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "interprocess/IpcLocalSocketController.h"
#include "qt-platform/QtCorePlatform.h"

using helper::ApplicationType;

namespace {

class Ears final : public interprocess::IIpcControllerClient {
    void onIpcClientConnected(const std::string& name) override {
        std::cout << name << " is here" << std::endl;
    }
    void onIpcClientMessageReceived(const ApplicationType&, const std::string& json) override {
        std::cout << json << std::endl;
    }
};

} // namespace

int main() {
    const auto arguments = common::util::getCommandLineArguments();
    const std::shared_ptr<common::ITaskScheduler> scheduler = common::TaskSchedulerWin::create(
        std::make_unique<common::Logger>("TaskScheduler"), std::chrono::milliseconds(1));
    QtCorePlatform platform(scheduler.get(), nullptr, arguments.front());
    common::Logger::init("SpokenService", common::ILogger::Level::Trace);
    common::addFileSink(arguments.front(), {});

    interprocess::IpcLocalSocketController links(helper::toString(ApplicationType::Attended), "", *scheduler,
                                                 &platform, std::make_unique<common::Logger>("Links"));
    Ears ears;
    links.addObserver(&ears);
    links.start();
    const auto queue = scheduler->createTaskQueue("Mouth");
    std::thread mouth([&] {
        for (std::string line; std::getline(std::cin, line);) {
            queue->push(
                [&links, line](bool&, std::uint32_t) { links.send(ApplicationType::AttendedUi, line); });
        }
        queue->push([&](bool&, std::uint32_t) { scheduler->stop(); });
    });
    scheduler->run(arguments);
    mouth.join();
    links.removeObserver(&ears);
    links.stop();
    common::Logger::shutdown();
    return 0;
}
