// Runs the tests that are named on the command line. The arguments are those of the test framework.

#define CATCH_CONFIG_RUNNER
#define CATCH_CONFIG_NOSTDOUT
#define CATCH_CONFIG_NO_POSIX_SIGNALS
#include <catch2/catch.hpp>

#include <filesystem>
#include <thread>

#include "common/CommandLine.h"
#include "common/Folders.h"
#include "common/logging/FileSink.h"
#include "component-test/ComponentTest.h"
#include "component-test/TestCases.h"
#include "surroundings/Surroundings.h"

namespace componenttest {
namespace {

// Writes the output of the test framework to the log.
class LoggerWrapper final : public std::stringbuf {
public:
    ~LoggerWrapper() override { LoggerWrapper::sync(); }

private:
    int sync() override {
        if (!str().empty()) _logger.debug("%s", str().c_str());
        str({});
        return 0;
    }

    common::Logger _logger{"Catch2"};
};

std::ostream& createStream() {
    static LoggerWrapper buffer;
    static std::ostream stream(&buffer);
    return stream;
}

// Logs a failure at once, so that its time can be compared with the logs of the other processes.
class FailureListener final : public Catch::TestEventListenerBase {
public:
    using TestEventListenerBase::TestEventListenerBase;

    bool assertionEnded(const Catch::AssertionStats& stats) override {
        const auto& result = stats.assertionResult;
        if (result.isOk()) return true;
        const auto source = result.getSourceInfo();
        common::Logger("ComponentTest")
            .error("FAILED: %s, %s:%zu %s", result.getExpressionInMacro().c_str(), source.file, source.line,
                   result.getMessage().c_str());
        return true;
    }
};
CATCH_REGISTER_LISTENER(FailureListener)

void registerComponentTestCases() {
    static constexpr struct {
        const char* name;
        const char* tags;
        std::size_t line;
        void (*run)();
    } cases[] = {
        {"Attended Smoke Test", "[attended]", 175, attendedSmokeTest},
        {"Unattended Smoke Test", "[unattended]", 181, unattendedSmokeTest},
        {"Customer Attended App Smoke Test", "[caa]", 184, customerAttendedSmokeTest},
        {"Unattended Regression Test", "[uaregression]", 187, unattendedRegressionTest},
        {"Unattended Websocket Test", "[uastability]", 189, unattendedWebsocketTest},
        {"Attended Stress Test", "[attendedstability]", 203, attendedStressTest},
        {"Unattended Stability Test", "[uastability]", 206, unattendedStabilityTest},
        {"Unattended Offline Test", "[uastability]", 208, unattendedOfflineTest},
    };
    for (const auto& [name, tags, line, run] : cases) {
        Catch::AutoReg(Catch::makeTestInvoker(run),
                       Catch::SourceLineInfo(R"(lib\ComponentTest\ComponentTest\ComponentTest)", line), {},
                       Catch::NameAndTags(name, tags));
    }
}

int runTestSession() {
    Catch::Session session;
    const auto arguments = common::util::getCommandLineArguments();
    std::vector<const char*> values;
    for (const auto& argument : arguments) values.push_back(argument.c_str());
    const int result = session.applyCommandLine(static_cast<int>(values.size()), values.data());
    return result == 0 ? session.run() : result;
}

void copyAppData() {
    common::Logger("ComponentTest").debug("Copying Appdata...");
    common::Logger::flush();
    const auto folder = common::util::getModuleDirectory();
    std::error_code ignored;
    std::filesystem::copy(
        folder / "appdata", folder.parent_path() / "appdata",
        std::filesystem::copy_options::recursive | std::filesystem::copy_options::skip_existing, ignored);
}

} // namespace
} // namespace componenttest

std::ostream& Catch::cout() {
    static auto& stream = componenttest::createStream();
    return stream;
}
std::ostream& Catch::cerr() {
    return cout();
}
std::ostream& Catch::clog() {
    return cout();
}

int surroundings::runComponentTest() {
    using namespace componenttest;
    std::filesystem::current_path(common::util::getModuleDirectory());
    common::Logger::init("ComponentTest", common::ILogger::Level::Debug);
    common::addFileSink(common::util::getCommandLineArguments().front(), {});
    registerComponentTestCases();
    // Created here, since the connections belong to the thread that creates them.
    auto& test = ComponentTest::instance();
    int result = 1;
    std::thread worker([&] {
        result = runTestSession();
        test.stop();
    });
    test.run();
    worker.join();
    ComponentTest::remove();
    copyAppData();
    common::Logger::shutdown();
    return result;
}
