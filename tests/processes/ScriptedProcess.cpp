// A main process or a user interface in the hands of a test, which puts it in the place of the real one. Once
// it is linked to the process checker, it does what its script says, a file of its name beside it:
//   say JSON    sends a message to the process checker
//   answer JSON sends a message when it is asked to quit, and does so then
//   deaf        from now on requests to quit are ignored
// It deletes the script first, so that its successor is an ordinary one. An installation that has an id gives
// it as the only argument.

#include <filesystem>
#include <fstream>
#include <string>

#include "common/CommandLine.h"
#include "common/Folders.h"
#include "common/logging/FileSink.h"
#include "common/logging/Logger.h"
#include "interprocess/IpcMessage.h"
#include "support/Peer.h"
#include "text/Text.h"

using helper::ApplicationType;

namespace {

class ScriptedProcess final : public interprocess::IIpcControllerClient {
public:
    explicit ScriptedProcess(Peer& self) : _self(self) {}

    void onIpcClientConnected(const std::string& name) override {
        if (name != helper::toString(ApplicationType::ProcessChecker)) return;
        const auto path = common::util::getModulePath().replace_extension("script");
        std::ifstream script(path);
        std::filesystem::remove(path);
        for (std::string order, message; script >> order;) {
            _logger.info("Order: %s", order.c_str());
            if (order == "say" && std::getline(script >> std::ws, message)) {
                _self.links.sendSync(ApplicationType::ProcessChecker, message);
            } else if (order == "answer") {
                std::getline(script >> std::ws, _answer);
            } else if (order == "deaf") {
                _isDeaf = true;
            }
        }
    }

    void onIpcClientMessageReceived(const ApplicationType&, const std::string& json) override {
        const auto message = persistence::json_deserialize(json);
        if (!message || !std::holds_alternative<interprocess::ipcmessages::QuitRequest>(*message)) return;
        _logger.info(_isDeaf ? "Asked to quit, and ignoring it" : "Asked to quit");
        if (!_answer.empty()) _self.links.sendSync(ApplicationType::ProcessChecker, _answer);
        if (!_isDeaf) _self.scheduler().stop();
    }

private:
    Peer& _self;
    common::Logger _logger{"ScriptedProcess"};
    std::string _answer;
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
    common::Logger::init("ScriptedProcess", common::ILogger::Level::Info);
    const auto arguments = common::util::getCommandLineArguments();
    common::addFileSink(arguments.front(), {});
    Peer self(helper::toString(ownKind()), arguments.size() == 2 ? arguments[1] : "");
    ScriptedProcess process(self);
    self.run(process);
    common::Logger::shutdown();
    return 0;
}
