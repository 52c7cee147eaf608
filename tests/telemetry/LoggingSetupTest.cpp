#include "telemetry/LoggingSetup.h"

#include <catch2/catch.hpp>

#include "common/logging/Logger.h"
#include "common/params/JsonFileParams.h"
#include "common/params/Parameters.h"
#include "support/TestMachine.h"

using Level = common::ILogger::Level;

TEST_CASE("the parameters decide the level and show the one in force") {
    const TestMachine machine;
    common::JsonFileParams params((machine.folder() / "params.json").wstring(),
                                  common::IParams::AccessLevel::ReadWrite);
    const common::Logger logger("Component");

    common::LoggingSetup("Tests", params);
    CHECK(logger.level() == Level::Info);
    CHECK(params.getValue(param::LogLevel) == "2");

    params.setValue(param::LogLevel, "4");
    common::LoggingSetup("Tests", params);
    CHECK(logger.level() == Level::Error);
    common::Logger::shutdown();
}
