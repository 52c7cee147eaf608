#include <catch2/catch.hpp>
#include <string>

#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "common/params/ComputerParams.h"
#include "common/params/Parameters.h"
#include "common/params/Params.h"
#include "platform/state/PipePath.h"
#include "support/Inbox.h"
#include "support/InstalledPython.h"
#include "support/RawPeer.h"
#include "support/TestPlatform.h"
#include "telemetry/LoggingSetup.h"

using common::LoggingSetup;

namespace {

struct Application : common::ILocalSocketMessageHandler {
    void onLocalSocketMessage(const std::string& text) override { messages.put(text); }

    Inbox<std::string> messages;
};

} // namespace

TEST_CASE("Telemetry reaches the logger process, down to the last event, and its notices come back") {
    TestPlatform platform;
    const InstalledPython python(helper::ApplicationType::LoggerProcess);
    RawPeer loggerProcess(platform::pipePath(LoggingSetup::loggerProcessSocketName()), R"(
connection, _ = listen().accept()
notice = frame("upload failed")
text = receive(connection)
while text:
    say(text[4:].decode("utf-16-be"))
    # The answer to the first event: by then there is somebody who hears it.
    if notice: connection.sendall(notice)
    notice = b""
    text = receive(connection)
)",
                          python.command());
    REQUIRE(loggerProcess.readLine() == "listening");

    common::Params params;
    auto values = std::make_unique<common::ComputerParams>();
    values->setValue(param::LogLevel, "4");
    values->setValue(param::SessionId, "session-1");
    params.addLayer(std::move(values), 0);
    {
        LoggingSetup logging("Service", params);
        logging.addLoggerProcessSink(*platform);
        Application application;
        logging.messageEngine()->setMessageHandler(&application);

        common::Logger logger("WebSocket");
        logger.error("a plain line stays here");
        common::metrics::LocalSocketMetricsCollector metrics(logger);
        metrics.report({"connected", {{"proxy", std::int32_t(1)}}});
        const auto event = loggerProcess.readLine();
        CHECK(event.find(R"("level":"Info","app":"Service","facility":"WebSocket")") != std::string::npos);
        CHECK(event.find(R"("sessionId":"session-1","tag":"connected","proxy":1})") != std::string::npos);
        CHECK(application.messages.waitFor(1) == std::vector<std::string>{"upload failed"});

        logging.messageEngine()->setMessageHandler(nullptr);
        metrics.report({"last", {{"text", std::string(99'000, 'x')}}});
        common::Logger::shutdown();
    }
    platform->shutdown();
    CHECK(loggerProcess.readLine().size() > 99'000);
    CHECK(loggerProcess.readLine().empty());
}

TEST_CASE("The logger process is found by the installation's folder, wherever a process works") {
    CHECK(LoggingSetup::loggerProcessSocketName("/data/Acme") == "Veyradesk_Acme");
    CHECK(LoggingSetup::loggerProcessSocketName("/data/Acme/appdata") == "Veyradesk_Acme");
    CHECK(LoggingSetup::loggerProcessSocketName("/data/Acme/AppData") == "Veyradesk_AppData");
}
