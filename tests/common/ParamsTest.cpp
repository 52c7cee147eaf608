#include "common/params/Params.h"

#include <catch2/catch.hpp>
#include <chrono>
#include <fstream>
#include <type_traits>

#include "common/params/CommandLineParams.h"
#include "common/params/ComputerParams.h"
#include "common/params/MainFile.h"
#include "common/params/Parameters.h"
#include "support/LogLines.h"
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
        computer->setValue(param::HostId, "h1");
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

template <typename Key, typename = void>
constexpr bool isReadable = false;
template <typename Key>
constexpr bool isReadable<Key, std::void_t<decltype(std::declval<Params>().getValue(std::declval<Key>()))>> =
    true;

} // namespace

// Nobody reads a parameter by a name that he has made up.
static_assert(isReadable<const param::Text&>);
static_assert(!isReadable<const char*> && !isReadable<std::string>);

TEST_CASE("Switches of the command line are found in any letter case") {
    CommandLineParams params({"client", "ignored", "-RegSvc", "-WorkFolder", "C:\\x", "-a", "-", "-pin",
                              "007", "-pin", "008", "", "-Last"});
    CHECK(params.keys() == std::set<std::string>{"a", "last", "pin", "regsvc", "workfolder"});
    CHECK(params.getValue("WORKFOLDER") == "C:\\x");
    CHECK(params.getValue("a") == "-");
    CHECK(params.getValue("pin") == "008");
    CHECK(params.getBool(param::regsvc, false));
    CHECK(params.getValue("last") == "1");
    CHECK(params.removeValue("Pin"));
    CHECK_FALSE(params.hasValue("pin"));
}

TEST_CASE("Whoever may set what a program is told sets nothing else there") {
    common::ComputerParams params;
    for (const auto& [value, told] :
         {std::pair("4711", "4711"), {"-", "-"}, {"a-b", "a-b"}, {"-NoDel", ""}, {"--x", ""}}) {
        params.setValue(param::DeviceId, value);
        const CommandLineParams program(
            {"program", "-DeviceId", CommandLineParams::argumentFor(param::DeviceId, params), "-Service"});
        CHECK(program.getValue(param::DeviceId) == told);
        CHECK(program.keys() == std::set<std::string>{"deviceid", "service"});
    }
    // In one line, with what there is.
    params.setValue(param::WtsStartingUsername, "OFFICE\\Anna \"A\" Ray");
    params.setValue(param::WtsStartingSessionId, "-1");
    CHECK(text::toUtf8(CommandLineParams::switchesFor(
              {&param::WtsStartingSessionId, &param::WtsStartingUsername, &param::Lang}, params)) ==
          R"( -WtsStartingUsername "OFFICE\Anna \"A\" Ray")");
}

TEST_CASE("The highest layer with a value answers") {
    ServiceParams service({"client", "-Title", "top", "-GroupId", "(null)", "-ChatUrl", ""});
    auto& params = service.params;
    REQUIRE(params.setValue(param::Title, "below"));
    REQUIRE(params.setValue(param::GroupId, "below"));
    REQUIRE(params.setValue(param::ChatUrl, "below"));

    CHECK(params.getValue(param::Title) == "top");
    CHECK(params.getValue(param::ChatUrl) == "below");
    CHECK(params.getValue(param::GroupId, "default").empty());
    CHECK_FALSE(params.hasValue(param::GroupId));
    CHECK(params.getValue(param::PinCode, "default") == "default");
    CHECK(params.getValue(param::HostId) == "h1");

    CHECK(params.removeValue(param::Title));
    CHECK_FALSE(params.hasValue(param::Title));
    CHECK_FALSE(params.removeValue(param::HostId));
}

TEST_CASE("A layer is replaced only when that is asked for") {
    Params params;
    params.addLayer(CommandLineParams::create({"", "-Title", "1"}), 2);
    params.addLayer(CommandLineParams::create({"", "-Title", "2"}), 2);
    CHECK(params.getValue(param::Title) == "1");
    params.addLayer(CommandLineParams::create({"", "-Title", "3"}), 2, true);
    CHECK(params.getValue(param::Title) == "3");
    CHECK_FALSE(params.setValue(param::Title, "4"));
}

TEST_CASE("A text reads as the number that it begins with, and one out of its limits as the default") {
    struct Case {
        const char* text;
        std::int32_t number;
        bool flag;
    };
    constexpr std::int32_t defaultNumber = 30;
    const auto [text, number, flag] = GENERATE(values<Case>({{"1", 1, true},
                                                             {" 12abc", 12, true},
                                                             {"60", 60, true},
                                                             {"61", defaultNumber, true},
                                                             {"0", defaultNumber, false},
                                                             {"-3", defaultNumber, true},
                                                             {"99999999999999999999", defaultNumber, true},
                                                             {"true", defaultNumber, false}}));
    INFO(text);
    common::ComputerParams params;
    params.setValue(param::ScreenCaptureFPS, text);
    CHECK(params.getInt(param::ScreenCaptureFPS, defaultNumber) == number);
    params.setValue(param::NoDel, text);
    CHECK(params.getBool(param::NoDel, !flag) == flag);
    CHECK(params.getBool(param::Offline, flag) == flag);
    for (const auto& wrong : {"ab/cd", "a b"}) {
        params.setValue(param::InstallationId, wrong);
        CHECK_FALSE(params.hasValue(param::InstallationId));
    }
}

TEST_CASE("What only the first start's command line said is there at the next one") {
    ServiceParams service({"client", "-SessionId", "7", "-Salt", "theirs", "-regsvc"});
    std::filesystem::current_path(service.machine.folder());
    service.params.setValue(param::InstallationId, "0123");
    REQUIRE(service.params.exportToJsonFile(L"mandatory.json", {"regsvc"}));
    const auto mandatory = common::openMandatoryFile();
    CHECK(mandatory->getValue(param::SessionId) == "7");
    CHECK(mandatory->getValue(param::InstallationId) == "0123");
    CHECK_FALSE(mandatory->hasValue(param::regsvc));
    std::ofstream("mandatory.json") << R"({"Salt":"exact","salt":"other"})";
    CHECK(common::openMandatoryFile()->getValue(param::Salt) == "exact");
}

TEST_CASE("A file of outsiders is read, kept and written whole, but for what only the client says") {
    const TestMachine machine;
    std::filesystem::current_path(machine.folder());
    constexpr auto content = R"("SessionId":"4711","regsvc":1,"NoDel":1,"MonitoringUrl":"https://there",
        "MonitoringApiKey":"key","HostName":"pc","InstallationId":"ab","Unheard":"of","UiTheme":[{"type":"color"}],
        "SessionFromUA":1,"SessionEnded":1,"WtsStartingUsername":"Eve","msiinstanceguid":"{1}","starterpid":1})";
    const std::set<std::string> open{"HostName",      "InstallationId", "MonitoringApiKey",
                                     "MonitoringUrl", "NoDel",          "SessionId",
                                     "UiTheme",       "Unheard",        "regsvc"};
    const auto keys = [](const char* name) {
        return common::openMainFile(name, AccessLevel::ReadOnly)->keys();
    };
    std::ofstream(common::mandatoryFile) << R"({"Salt":"own"})";
    for (const auto* const name : {common::sessionFile, common::agentFile}) {
        for (const auto* const salt : {"", R"("Salt":"theirs",)"}) {
            std::ofstream(name) << '{' << salt << content;
            CHECK(keys(name) == open);
        }
        // It does not become the client's own by what the client adds.
        REQUIRE(common::openMainFile(name, AccessLevel::ReadWrite)->setValue(param::Salt, "own"));
        auto written = open;
        written.insert("Salt");
        CHECK(keys(name) == written);
        std::ofstream(name) << R"({"Salt":"own",)" << content;
        CHECK(common::openMainFile(name, AccessLevel::ReadOnly)->getBool(param::SessionEnded, false));
    }
}

TEST_CASE("A dump names the layers from the top, and a log sees no value") {
    ServiceParams service({"client", "-token", "s3cret\nwith a second line"});
    const LogLines log;

    auto& params = service.params;
    params.setValue(param::PinCode, "s3cret", true);
    params.removeValue(param::PinCode);
    Params().setValue(param::PinCode, "s3cret");
    CHECK(params.dump() ==
          "Param layer Id: 4\ntoken: s3cret\nwith a second line\nParam layer Id: 2\n"
          "Param layer Id: 1\nHostId: h1\nParam layer Id: 0\n");
    common::Logger("Test").info("Params: %s", params.maskedDump().c_str());

    CHECK(log.count("Value added successfully: PinCode, ***") > 0);
    CHECK(log.count("Cannot persist to registry") > 0);
    CHECK(log.count("could not set value: PinCode: ***") > 0);
    CHECK(log.count("Param layer Id: 4\ntoken: ***\nParam layer Id: 2\n") > 0);
    CHECK(log.count("s3cret") + log.count("second line") == 0);
}
