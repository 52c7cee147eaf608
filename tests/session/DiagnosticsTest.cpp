#include "common/params/Parameters.h"
#include "session/Diagnostics.h"

#include <catch2/catch.hpp>

#include "session/TestSession.h"
#include "support/LogLines.h"

using namespace servicemessages;
using namespace testsession;
using events::MessageSource;

namespace {

struct DiagnosedSession : TestSession {
    DiagnosedSession() {
        connect();
        receive(accepted({pickedUp("1", 1)}));
    }

    // What the client answers in the chat.
    std::vector<std::string> type(const std::string& line) {
        link->sent.clear();
        ++_id;
        receive(chat(std::to_string(_id), _id, MessageSource::Technician, line).live());
        return sentChat();
    }

    std::vector<IpcMessage> toRemoteControl;
    common::ProcessParams processParams{values};
    Diagnostics diagnostics{
        *session, *rights,     processParams,
        links,    fileManager, [this](const IpcMessage& message) { toRemoteControl.push_back(message); }};

private:
    std::int64_t _id = 100;
};

} // namespace

TEST_CASE("The technician's commands are answered in the chat") {
    const LogLines log;
    DiagnosedSession test;
    test.values.setValue(param::DeviceToken, "geheim");
    const std::pair<const char*, std::vector<std::string>> lines[] = {
        {"/diag", {}},
        {" /diag help", {}},
        {"/diag nonsense", {}},
        {"/diag   get_applet_version", {"applet_version == 5.11.0.2250"}},
        {"/diag set_log_level", {"set_log_level, invalid arguments"}},
        {"/diag set_log_level x", {"set_log_level, unable to parse"}},
        {"/diag set_log_level 6", {"set_log_level, invalid value"}},
        {"/diag set_log_level -1", {"set_log_level, invalid value"}},
        {"/diag set_log_level 1", {"set_log_level == 1"}},
        {"/diag get_log_level", {"get_log_level == 1"}},
        {"/diag get_param Colour", {"get_param no value for key"}},
        {"/diag set_param Colour", {"set_param invalid arguments"}},
        {"/diag set_param Lang de", {"set_param Lang == de"}},
        {"/diag get_param Lang", {"get_param Lang == de"}},
        {"/diag set_param Title (null)", {"set_param Title == (null)"}},
        {"/diag set_param LogLevel 1", {"set_param LogLevel == 1"}},
        {"/diag set_param ScreenCaptureFPS 0", {"set_param ScreenCaptureFPS == 0"}},
        {"/diag set_param Colour blue", {"set_param Colour == blue"}},
        {"/diag set_param SessionFromUA 1", {"set_param not allowed for key"}},
        {"/diag set_param DeviceToken geheim", {"set_param DeviceToken == ***"}},
        {"/diag get_param DeviceToken", {"get_param DeviceToken == ***"}},
        {"/diag get_param SessionId", {"get_param SessionId == ***"}},
        {"/diag set_jingle_log_level 12", {"set_jingle_loglevel, unable to parse"}},
        {"/diag set_jingle_log_level 4", {"set_jingle_log_level == 4"}},
        {"/diag set_video_max_quantization 1x", {"set_video_max_quantization, unable to parse"}},
    };
    for (const auto& [line, answers] : lines) {
        INFO(line);
        CHECK(test.type(line) == answers);
    }
    // Nothing but what this process reads has changed.
    for (const auto* key : {"Lang", "LogLevel", "JingleLogLevel"}) CHECK_FALSE(test.values.hasValue(key));
    CHECK(test.type("/diag help").size() == 9);
    // The log level, and then the media library's.
    REQUIRE(test.toRemoteControl.size() == 2);
    const auto& command = std::get<DiagCommand>(test.toRemoteControl.back()).command;
    CHECK(std::get<SetJingleLogLevel>(command).level == 4);
    CHECK(log.find("geheim").empty());

    // Windows that are away do not crash once more on coming.
    for (const auto* const crash : {"/diag sim_crash_ui", "/diag enable_chat"}) {
        test.links.toUi.clear();
        for (const bool isThere : {false, true}) {
            test.values.removeValue(param::LastPlayedCrash);
            test.links.hasUi = isThere;
            test.type(crash);
            CHECK(test.count<DiagCommand>() == isThere);
        }
        // Once a minute.
        test.type(std::string("/diag set_param ") + param::LastPlayedCrash.name + " 1");
        CHECK(test.type("/diag sim_crash_ui").size() == 1);
        CHECK(test.count<DiagCommand>() == 1);
    }
    // Only Windows starts a process checker again while the main process hangs.
    for (const bool isService : {false, true}) {
        test.values.removeValue(param::LastPlayedCrash);
        if (isService) test.values.setValue(param::Service, "1");
        CHECK(test.type("/diag sim_crash_pc").empty() == isService);
    }

    // Against the customer's word, it tells and changes nothing.
    test.rights->set(consent::Obstacle::Refused, true);
    CHECK(test.type("/diag help").size() == 9);
    CHECK(test.type("/diag get_param Lang") == std::vector<std::string>{"get_param Lang == de"});
    CHECK(test.type("/diag test_log_levels").empty());
    for (const std::string change :
         {"set_param Lang fr", "set_log_level 2", "logupload", "media_fatal_error"}) {
        const auto answer = test.type("/diag " + change);
        REQUIRE(answer.size() == 1);
        CHECK(answer.front().find("refused, the customer does not allow it now") != std::string::npos);
    }
    CHECK(test.type("/diag get_param Lang") == std::vector<std::string>{"get_param Lang == de"});
    test.rights->answer(true);

    // What was typed before is history.
    test.disconnect();
    test.connect();
    test.link->sent.clear();
    test.receive(accepted({pickedUp("1", 1), chat("2", 2, MessageSource::Technician, "/diag help")}));
    CHECK(test.sentChat().empty());
}
