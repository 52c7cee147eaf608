#include "common/params/Params.h"

#include <catch2/catch.hpp>
#include <fstream>

#include "common/logging/ILoggerSink.h"
#include "common/params/CommandLineParams.h"
#include "common/params/ComputerParams.h"
#include "common/params/JsonFileParams.h"
#include "common/params/MandatoryParams.h"
#include "support/TestMachine.h"
#include "text/Text.h"

using common::CommandLineParams;
using common::JsonFileParams;
using common::Params;
using AccessLevel = common::IParams::AccessLevel;

namespace {

// The layers of a service process in a fresh work folder.
class ServiceParams {
public:
    explicit ServiceParams(const std::vector<std::string>& arguments) {
        auto computer = std::make_unique<common::ComputerParams>();
        computer->setValue("HostId", "h1");
        params.addLayer(std::move(computer), 1);
        params.addLayer(CommandLineParams::create(arguments), 4);
        params.addLayer(openFile("params.json", AccessLevel::ReadWrite), 2);
        params.addLayer(openFile("mandatory.json", AccessLevel::ReadOnly), 0);
    }

    std::wstring path(const std::string& name) const {
        return text::toWide((machine.folder() / name).string());
    }
    std::unique_ptr<JsonFileParams> openFile(const std::string& name, AccessLevel accessLevel) const {
        return std::make_unique<JsonFileParams>(path(name), accessLevel);
    }

    const TestMachine machine;
    Params params;
};

class MessageSink final : public common::ILoggerSink {
public:
    MessageSink() : ILoggerSink("messages") {}
    void write(const common::LogRecord& record, int) override { messages += record.message + "\n"; }
    void onAdded() override {}

    std::string messages;
};

} // namespace

TEST_CASE("Switches of the command line are found in any letter case") {
    CommandLineParams params({"client", "ignored", "-RegSvc", "-WorkFolder", "C:\\x", "-a", "-", "-pin",
                              "007", "-pin", "008", "", "-Last"});
    CHECK(params.keys() == std::set<std::string>{"a", "last", "pin", "regsvc", "workfolder"});
    CHECK(params.getValue("WORKFOLDER") == "C:\\x");
    CHECK(params.getValue("a") == "-");
    CHECK(params.getValue("pin") == "008");
    CHECK(params.getBool("regsvc", false));
    CHECK(params.getValue("last") == "1");
    CHECK_FALSE(params.setValue("a", "b"));
    CHECK(params.removeValue("Pin"));
    CHECK_FALSE(params.hasValue("pin"));
}

TEST_CASE("The highest layer with a value answers") {
    ServiceParams service({"client", "-a", "top", "-hidden", "(null)", "-empty", ""});
    auto& params = service.params;
    REQUIRE(params.setValue("a", "below"));
    REQUIRE(params.setValue("hidden", "below"));
    REQUIRE(params.setValue("empty", "below"));

    CHECK(params.getValue("a") == "top");
    CHECK(params.getValue("empty") == "below");
    CHECK(params.getValue("hidden", "default").empty());
    CHECK_FALSE(params.hasValue("hidden"));
    CHECK(params.getValue("missing", "default") == "default");
    CHECK(params.getValue("HostId") == "h1");

    CHECK(params.removeValue("a") == true);
    CHECK_FALSE(params.hasValue("a"));
    CHECK_FALSE(params.removeValue("HostId"));
}

TEST_CASE("A layer is replaced only when that is asked for") {
    Params params;
    params.addLayer(CommandLineParams::create({"", "-a", "1"}), 2);
    params.addLayer(CommandLineParams::create({"", "-a", "2"}), 2);
    CHECK(params.getValue("a") == "1");
    params.addLayer(CommandLineParams::create({"", "-a", "3"}), 2, true);
    CHECK(params.getValue("a") == "3");
    CHECK_FALSE(params.setValue("a", "4"));
}

TEST_CASE("Values read as numbers the way a stream reads them") {
    struct Case {
        const char* text;
        std::int32_t number;
        bool flag;
    };
    const auto [text, number, flag] =
        GENERATE(values<Case>({{"1", 1, true},
                               {" 12abc", 12, true},
                               {"0", 0, false},
                               {"-3", -3, true},
                               {"true", 0, false},
                               {"99999999999", 2147483647, true},
                               {"-99999999999999999999999", -2147483647 - 1, true}}));
    INFO(text);
    common::ComputerParams params;
    params.setValue("key", text);
    CHECK(params.getInt("key", 7) == number);
    CHECK(params.getBool("key", !flag) == flag);
    CHECK(params.getInt("missing", 7) == 7);
    CHECK(params.getBool("missing", true));
}

TEST_CASE("What was given once is there at the next start") {
    ServiceParams service({"client", "-Salt", "s", "-InstallationId", "0123", "-regsvc"});
    service.params.persistKeys({"InstallationId", "Offline", "Salt"});
    const auto file = service.openFile("params.json", AccessLevel::ReadOnly);
    CHECK(file->dump() == "InstallationId: 0123\nSalt: s\n");

    REQUIRE(service.params.exportToJsonFile(service.path("mandatory.json"), {"regsvc"}));
    const auto mandatory = service.openFile("mandatory.json", AccessLevel::ReadOnly);
    CHECK(mandatory->keys() ==
          std::set<std::string>{"HostId", "InstallationId", "Salt", "installationid", "salt"});
    CHECK(mandatory->getValue("InstallationId") == "0123");
}

TEST_CASE("What is mandatory is found in any letter case, but not how a single process was started") {
    const ServiceParams service({"client"});
    std::ofstream(service.machine.folder() / "mandatory.json")
        << R"({"sessionid":"7","Salt":"exact","salt":"other","registeredprocess":1,"regsvc":1,"ParentProcessId":5})";
    const common::MandatoryParams mandatory(service.path("mandatory.json"));
    CHECK(mandatory.getValue("SessionId") == "7");
    CHECK(mandatory.getValue("Salt") == "exact");
    CHECK(mandatory.getValue("salt") == "other");
    CHECK(mandatory.keys() == std::set<std::string>{"Salt", "salt", "sessionid"});
    CHECK_FALSE(mandatory.hasValue("RegisteredProcess"));
}

TEST_CASE("A dump names the layers from the top, and a log sees no value") {
    ServiceParams service({"client", "-token", "s3cret\nwith a second line"});
    const auto sink = std::make_shared<MessageSink>();
    common::Logger::init("Tests", common::ILogger::Level::Trace);
    common::Logger::addSink(sink, true, false);

    auto& params = service.params;
    params.setValue("Key", "s3cret", true);
    params.removeValue("Key");
    Params().setValue("Key", "s3cret");
    CHECK(params.dump() ==
          "Param layer Id: 4\ntoken: s3cret\nwith a second line\nParam layer Id: 2\n"
          "Param layer Id: 1\nHostId: h1\nParam layer Id: 0\n");
    common::Logger("Test").info("Params: %s", params.maskedDump().c_str());
    common::Logger::shutdown();

    CHECK_THAT(sink->messages, Catch::Contains("Value added successfully: Key, ***"));
    CHECK_THAT(sink->messages, Catch::Contains("Cannot persist to registry"));
    CHECK_THAT(sink->messages, Catch::Contains("could not set value: Key: ***"));
    CHECK_THAT(sink->messages, Catch::Contains("Param layer Id: 4\ntoken: ***\nParam layer Id: 2\n"));
    CHECK_THAT(sink->messages, !Catch::Contains("s3cret") && !Catch::Contains("second line"));
}
