// A main process that says to the customer's windows what a test says: each line of its input is a message
// for them, and each line of its output one of theirs. Under the name of the agent's program it speaks to the
// tray.

#include <iostream>
#include <thread>

#include "common/CommandLine.h"
#include "common/Folders.h"
#include "common/logging/FileSink.h"
#include "common/logging/Logger.h"
#include "support/Peer.h"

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
    const auto program = common::util::getModulePath().filename().wstring();
    const bool isAgent = program == helper::GetExecutableName(ApplicationType::Unattended);
    const auto windows = isAgent ? ApplicationType::UnattendedUi : ApplicationType::AttendedUi;
    common::Logger::init("SpokenService", common::ILogger::Level::Trace);
    common::addFileSink(common::util::getCommandLineArguments().front(), {});

    Peer service(helper::toString(isAgent ? ApplicationType::Unattended : ApplicationType::Attended));
    Ears ears;
    const auto queue = service.scheduler().createTaskQueue("Mouth");
    std::thread mouth([&] {
        for (std::string line; std::getline(std::cin, line);) {
            queue->push([&, line] { service.links.send(windows, line); });
        }
        queue->push([&] { service.scheduler().stop(); });
    });
    service.run(ears);
    mouth.join();
    common::Logger::shutdown();
    return 0;
}
