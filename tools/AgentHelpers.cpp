// Runs the agent's helper programs without the agent, in an installation of their own. It uses the same code
// as the agent.
//
//     agent-helpers FOLDER [--service ADDRESS] [PARAMETER=VALUE ...]
//
// The packages come from the stand-in for the servers, for example the one of ./run. It must first be told
// about them. The program that plays all helpers in tests is a good start:
//
//     cp build/tests/Helper AlertsModule.exe; zip alerts.zip AlertsModule.exe
//     package AlertsModule 1.0 alerts.zip                              (typed into ./run)
//     build/tools/agent-helpers /tmp/helpers --service https://127.0.0.1:8443
//
// The parameters stay in the folder for the next time. "help" lists the commands.

#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <iostream>
#include <sstream>
#include <string>
#include <thread>
#include <vector>

#include "agent/ApiEndpointCalls.h"
#include "agent/helpers/Helpers.h"
#include "common/Folders.h"
#include "common/logging/ILoggerSink.h"
#include "common/logging/Logger.h"
#include "common/params/JsonFileParams.h"
#include "common/params/Parameters.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "machine/ChooseMachine.h"
#include "qt-platform/QtCorePlatform.h"

using namespace solvane::unattended;
namespace fs = std::filesystem;

namespace {

constexpr char program[] = "agent-helpers.exe";

struct Terminal final : common::ILoggerSink {
    Terminal() : ILoggerSink("terminal") {}
    void write(const common::LogRecord& record, int) override {
        if (record.level < common::ILogger::Level::Info) return;
        std::printf("%-31s %s\n", record.facility.c_str(), record.message.c_str());
        std::fflush(stdout);
    }
};

// Helpers must be beside the program that runs them, so this program copies itself into their folder.
[[noreturn]] void moveTo(const fs::path& folder, char** arguments) {
    const auto self = common::util::getModulePath();
    const auto place = fs::absolute(folder) / program;
    fs::create_directories(place.parent_path());
    fs::remove(place);
    std::error_code error;
    fs::create_hard_link(self, place, error);
    if (error) fs::copy_file(self, place);
    execv(place.c_str(), arguments);
    std::perror(place.c_str());
    std::exit(1);
}

class Play final : private IExternalFeatureModuleControllerDelegate {
public:
    Play(common::ITaskScheduler& scheduler, common::IParams& params, QtCorePlatform& platform)
        : _params(params),
          _scheduler(scheduler),
          _queue(scheduler.createTaskQueue("Play")),
          _calls(platform),
          _helpers(makeHelpers(scheduler, params, platform)) {
        _helpers.modules->setDelegate(this);
    }
    ~Play() override {
        _helpers.modules->setDelegate(nullptr);
        _queue->finish([] {}, true);
    }

    void run() {
        if (const auto version = _params.getValue(param::RemoteExecutionVersion); !version.empty()) {
            _helpers.runnerUpdates->setVersion(version);
            _helpers.runner->setRunnerPath(_helpers.runnerUpdates->getFilePath());
        }
        _logger.info("ready");
        // Reading a line can block for ever. The thread ends with the program.
        std::thread([this] {
            for (std::string line; std::getline(std::cin, line);) _queue->push([this, line] { obey(line); });
            _queue->push([this] { _scheduler.stop(); });
        }).detach();
        _scheduler.run();
    }

private:
    struct Command {
        const char* name;
        const char* arguments;
        const char* help;
        void (Play::*run)(std::istringstream& arguments);
    };
    static const std::vector<Command> commands;

    void obey(const std::string& line) {
        std::istringstream arguments(line);
        std::string name;
        arguments >> name >> std::ws;
        for (const auto& command : commands) {
            if (name == command.name) return (this->*command.run)(arguments);
        }
        if (!name.empty()) _logger.error("There is no command " + name + "; see: help");
    }

    static std::string rest(std::istringstream& arguments) {
        std::string text;
        std::getline(arguments >> std::ws, text);
        return text;
    }

    void start(std::istringstream&) { _helpers.modules->start(); }
    void token(std::istringstream& arguments) { _helpers.modules->onTokenReceived(rest(arguments)); }
    void tell(std::istringstream& arguments) {
        ExternalFeatureModuleCommand command;
        arguments >> command.moduleName;
        command.label = command.moduleName;
        command.command = rest(arguments);
        _helpers.modules->forwardCommand(command);
    }
    void fetch(std::istringstream&) {
        _calls.requestRemoteExecutionUpdateParams(
            _params.getValue(param::RemoteExecutionUrl), [this](bool ok, const auto& update) {
                if (!ok) return _logger.error("there is no runner to fetch");
                _helpers.runnerUpdates->downloadUpdate(update.url, update.version, [this](bool isThere) {
                    if (!isThere) return _logger.error("the runner could not be fetched");
                    _helpers.runnerUpdates->installUpdate({}, [this](bool isInstalled) {
                        _helpers.runner->setRunnerPath(_helpers.runnerUpdates->getFilePath());
                        if (!isInstalled) return _logger.error("the runner could not be installed");
                        _params.setValue(param::RemoteExecutionVersion, _helpers.runnerUpdates->getVersion());
                        _logger.info("the runner is there");
                    });
                });
            });
    }
    void runJob(std::istringstream& arguments) {
        RemoteExecutionRequest request;
        arguments >> request.hostId >> request.token;
        request.runId = rest(arguments);
        _helpers.runner->run(request);
    }
    void killJobs(std::istringstream&) { _helpers.runner->killAll(); }
    void stop(std::istringstream&) { _helpers.modules->stop(); }
    void quit(std::istringstream&) { _scheduler.stop(); }
    void help(std::istringstream&) {
        for (const auto& command : commands)
            std::printf("  %-8s%-20s%s\n", command.name, command.arguments, command.help);
        std::fflush(stdout);
    }

    // IExternalFeatureModuleControllerDelegate
    void requestToken() override { _logger.info("the modules need a new token"); }

    common::Logger _logger{"agent-helpers"};
    common::IParams& _params;
    common::ITaskScheduler& _scheduler;
    const std::unique_ptr<common::ITaskQueue> _queue;
    ApiEndpointCalls _calls;
    const Helpers _helpers;
};

const std::vector<Play::Command> Play::commands = {
    {"start", "", "the modules, if there is a token", &Play::start},
    {"token", "TOKEN", "give them a new one, and start them", &Play::token},
    {"command", "MODULE TEXT", "tell AlertsModule, PatchManagementModule or AntivirusModule", &Play::tell},
    {"fetch", "", "the runner for jobs", &Play::fetch},
    {"run", "HOST TOKEN JOB", "have the runner do a job", &Play::runJob},
    {"kill", "", "the jobs that run", &Play::killJobs},
    {"stop", "", "the modules, for good", &Play::stop},
    {"quit", "", "as the agent does", &Play::quit},
    {"help", "", "this list", &Play::help},
};

void fetchFrom(const std::string& service, common::IParams& params) {
    params.setValue(param::AlertsModuleUrl, service + "/packages/AlertsModule/");
    params.setValue(param::PatchManagementModuleUrl, service + "/packages/PatchManagementModule/");
    params.setValue(param::AntivirusModuleUrl, service + "/packages/AntivirusModule/");
    params.setValue(param::RemoteExecutionUrl, service + "/packages/RemoteExecution/");
    // This helper is only started if it was installed before.
    if (!params.hasValue(param::AntivirusModuleVersion)) params.setValue(param::AntivirusModuleVersion, "0");
}

void readArguments(const std::vector<std::string>& arguments, common::IParams& params) {
    for (std::size_t i = 0; i < arguments.size(); ++i) {
        const auto split = arguments[i].find('=');
        if (arguments[i] == "--service" && i + 1 < arguments.size()) {
            fetchFrom(arguments[++i], params);
        } else if (split != std::string::npos) {
            const auto name = arguments[i].substr(0, split);
            params.setValue(param::Parameter{name.c_str()}, arguments[i].substr(split + 1));
        }
    }
}

} // namespace

int main(int count, char** arguments) {
    if (count < 2 || arguments[1][0] == '-') {
        std::fputs("usage: agent-helpers FOLDER [--service ADDRESS] [PARAMETER=VALUE ...]\n", stderr);
        return 2;
    }
    chooseMachine(true);
    const fs::path folder(arguments[1]);
    std::error_code error;
    if (!fs::equivalent(common::util::getModuleDirectory(), folder, error)) moveTo(folder, arguments);
    fs::current_path(folder);

    common::Logger::init("agent-helpers", common::ILogger::Level::Info);
    common::Logger::addSink(std::make_shared<Terminal>(), true, false);
    {
        const std::shared_ptr<common::ITaskScheduler> scheduler = common::TaskSchedulerWin::create(
            std::make_unique<common::Logger>("TaskScheduler"), std::chrono::milliseconds(10));
        QtCorePlatform platform(scheduler.get(), nullptr, program);
        common::JsonFileParams params(L"helpers.json", common::IParams::AccessLevel::ReadWrite);
        readArguments({arguments + 2, arguments + count}, params);
        Play(*scheduler, params, platform).run();
    }
    common::Logger::shutdown();
    return 0;
}
