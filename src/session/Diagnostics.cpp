#include "session/Diagnostics.h"

#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <optional>
#include <sstream>
#include <thread>

#include <boost/algorithm/string.hpp>

#include "common/Clock.h"
#include "common/Constants.h"
#include "common/Folders.h"
#include "common/logging/Masking.h"
#include "common/params/Parameters.h"
#include "text/Number.h"
#include "text/Secrets.h"

namespace solvane::service {

using helper::ApplicationType;
using namespace interprocess::ipcmessages;

namespace {

constexpr std::string_view prefix = "/diag ";

// These commands change nothing, so they need no right.
constexpr std::string_view onlyTelling[] = {"?",    "get_applet_version", "get_log_level",  "get_param",
                                            "help", "list_params",        "test_log_levels"};

// Accepts a plus sign, which text::toNumber refuses.
std::optional<std::int32_t> toInt(std::string_view text) {
    if (text.size() > 1 && text.front() == '+' && text[1] != '-') text.remove_prefix(1);
    return text::toNumber<std::int32_t>(text);
}

// With the session's id or the address of the chat, a technician could later pass for the customer.
bool isSecret(const std::string& key) {
    return key == param::SessionId.name || key == param::ChatUrl.name || text::isSecret(key);
}

} // namespace

Diagnostics::Diagnostics(ISessionController& session, consent::TechnicianRights& rights,
                         common::ProcessParams& params, interprocess::IIpcController& ipcController,
                         IFileManager& fileManager, RemoteControlRouter toRemoteControl)
    : _session(session),
      _rights(rights),
      _params(params),
      _ipcController(ipcController),
      _fileManager(fileManager),
      _toRemoteControl(std::move(toRemoteControl)) {
    _session.addObserver(this);
    addListed();
    addSimulations();
    addMedia();
}

Diagnostics::~Diagnostics() {
    _session.removeObserver(this);
}

void Diagnostics::onSessionControllerChatMessage(const std::string& text, bool history) {
    if (history || !boost::algorithm::starts_with(text, prefix)) return;
    std::istringstream words(text.substr(prefix.size()));
    Arguments arguments;
    for (std::string word; std::getline(words, word, ' ');) {
        if (!word.empty()) arguments.push_back(word);
    }
    if (arguments.empty()) return;

    const bool holdsSecret = arguments[0] == "set_param" && arguments.size() > 1 && isSecret(arguments[1]);
    _logger.debug(
        "diagnostics request received: '%s'",
        holdsSecret ? ("/diag set_param " + arguments[1] + " " + common::maskedValue).c_str() : text.c_str());
    for (const auto* const commands : {&_listed, &_unlisted, &_crashes}) {
        const auto command = commands->find(arguments[0]);
        if (command == commands->end()) continue;
        const bool isAllowed =
            _rights.may(consent::Right::Change) ||
            std::find(std::begin(onlyTelling), std::end(onlyTelling), arguments[0]) != std::end(onlyTelling);
        if (isAllowed && (commands != &_crashes || isCrashDue())) return command->second(arguments);
        const std::string why =
            isAllowed ? "one crash a minute is enough" : "the customer does not allow it now";
        _logger.warning("This is refused: %s", why.c_str());
        // The windows hide a line that begins as a command does.
        return reply(std::string(prefix) + arguments[0] + " refused, " + why);
    }
    _logger.debug("unknown command: '%s'", arguments[0].c_str());
}

bool Diagnostics::isCrashDue() {
    const auto now = static_cast<int>(common::util::getCurrentTimeMillis() / 1000);
    if (std::abs(now - _params.getInt(param::LastPlayedCrash, 0)) < 60) return false;
    return _params.setValue(param::LastPlayedCrash, std::to_string(now));
}

void Diagnostics::addListed() {
    _listed["?"] = _listed["help"] = [this](const auto&) { help(); };
    _listed["get_applet_version"] = [this](const auto&) {
        reply(std::string("applet_version == ") + common::clientVersion);
    };
    _listed["get_log_level"] = [this](const auto&) {
        reply("get_log_level == " + std::to_string(static_cast<int>(_logger.level())));
    };
    _listed["set_log_level"] = [this](const auto& arguments) { setLogLevel(arguments); };
    _listed["list_params"] = [this](const auto&) {
        reply("list_params " + boost::algorithm::join(_params.keys(), ", "));
    };
    _listed["get_param"] = [this](const auto& arguments) { getParam(arguments); };
    _listed["set_param"] = [this](const auto& arguments) { setParam(arguments); };
    _listed["logupload"] = [this](const auto&) { offerLogs(); };
}

void Diagnostics::help() {
    for (const auto& [name, command] : _listed) reply(std::string(prefix) + name);
}

void Diagnostics::setLogLevel(const Arguments& arguments) {
    if (arguments.size() < 2) return reply("set_log_level, invalid arguments");
    const auto number = toInt(arguments[1]);
    if (!number) return reply("set_log_level, unable to parse");
    const auto level = static_cast<std::uint32_t>(*number);
    if (level > static_cast<std::uint32_t>(common::ILogger::Level::Fatal))
        return reply("set_log_level, invalid value");
    common::Logger::setLevel(static_cast<common::ILogger::Level>(level));
    _params.setHere(param::LogLevel.name, std::to_string(level));
    const DiagCommand command{SetLogLevel{level}};
    send(ApplicationType::AttendedUi, command);
    send(ApplicationType::ProcessChecker, command);
    _toRemoteControl(command);
    reply("set_log_level == " + std::to_string(level));
}

void Diagnostics::getParam(const Arguments& arguments) {
    if (arguments.size() < 2) return reply("get_param invalid arguments");
    const auto& key = arguments[1];
    const auto value = _params.getValue(key);
    if (value.empty()) return reply("get_param no value for key");
    reply("get_param " + key + " == " + (isSecret(key) ? common::maskedValue : value));
}

void Diagnostics::setParam(const Arguments& arguments) {
    if (arguments.size() < 3) return reply("set_param invalid arguments");
    const auto& key = arguments[1];
    if (param::isClientsOwn(key)) return reply("set_param not allowed for key");
    _params.setHere(key, arguments[2]);
    reply("set_param " + key + " == " + (isSecret(key) ? common::maskedValue : _params.getValue(key)));
}

void Diagnostics::offerLogs() {
    for (const auto& folder : {common::util::getAppDataFolder(), common::util::getServiceLogFolder()}) {
        std::error_code failed;
        std::filesystem::directory_iterator file(folder, failed);
        for (; !failed && file != std::filesystem::directory_iterator(); file.increment(failed)) {
            if (file->path().extension() != ".log") continue;
            _fileManager.prepareFileTransfer(file->path(), TransferType::LogFile,
                                             [this](const auto& info) { _session.sendTransferGuid(info); });
        }
    }
}

void Diagnostics::addSimulations() {
    const auto crash = [this](ApplicationType type) {
        // A message that waited for new windows would make them crash once more.
        return [this, type](const Arguments&) {
            _ipcController.sendSync(type, persistence::json_serialize(DiagCommand{SimulateCrash{}}));
        };
    };
    const auto simulateInRemoteControl = [this](DiagCommand command) {
        return [this, command](const Arguments&) { _toRemoteControl(command); };
    };
    _crashes["sim_crash_service"] = [this](const auto&) {
        _logger.info("simulate crash");
        std::raise(SIGSEGV);
    };
    const auto crashWindows = crash(ApplicationType::AttendedUi);
    _crashes["sim_crash_ui"] = crashWindows;
    // Without a Windows service, only the main process starts the process checker again. If the technician
    // made it hang first, the customer could not pause.
    _crashes["sim_crash_pc"] = [this, crash](const auto& arguments) {
        if (_params.hasValue(param::Service)) return crash(ApplicationType::ProcessChecker)(arguments);
        reply("/diag sim_crash_pc refused, the client is no Windows service");
    };
    _crashes["sim_crash_rc"] = simulateInRemoteControl({SimulateCrash{}});
    // The logger process finds these words in the log, and crashes.
    _crashes["sim_crash_logger"] = [this](const auto&) {
        _logger.debug("LOGGERPROCESS: SIMULATE LOGGER PROCESS CRASH");
    };
    _crashes["enable_chat"] = [this, crashWindows](const auto& arguments) {
        _params.setBool(param::ChatEnabled, true);
        // New windows begin with the chat enabled.
        crashWindows(arguments);
    };
    _unlisted["sim_broken_datachannel"] = simulateInRemoteControl({SimulateBrokenDataChannel{}});
    _unlisted["media_fatal_error"] = simulateInRemoteControl({SimulateMediaSessionError{}});
    _unlisted["sim_screen_capture_error"] = simulateInRemoteControl({SimulateScreenCaptureError{}});
    _unlisted["test_log_levels"] = [this](const auto&) {
        _logger.trace("Trace Log Level Test Message");
        _logger.debug("Debug Log Level Test Message");
        _logger.info("Info Log Level Test Message");
        _logger.warning("Warning Log Level Test Message");
        _logger.error("Error Log Level Test Message");
        _logger.fatal("Fatal Log Level Test Message");
    };
    _unlisted["sim_mainthread_stuck"] = [this](const auto& arguments) {
        if (arguments.size() < 2)
            return reply("Missing argument: time in seconds for how long the applet needs to be stuck");
        const auto seconds = toInt(arguments[1]);
        if (!seconds) return reply("sim_mainthread_stuck, unable to parse");
        std::this_thread::sleep_for(std::chrono::seconds(*seconds));
    };
}

void Diagnostics::addMedia() {
    _unlisted["set_video_bandwidth_estimate"] = [this](const auto& arguments) {
        if (arguments.size() < 3) return reply("set_video_bandwidth_estimate invalid arguments");
        const auto minimum = toInt(arguments[1]);
        const auto maximum = toInt(arguments[2]);
        if (!minimum || !maximum) return reply("set_video_bandwidth_estimate, unable to parse");
        _toRemoteControl(VideoBandwidthEstimateRequest{*minimum, *maximum});
    };
    _unlisted["set_video_max_quantization"] = [this](const auto& arguments) {
        if (arguments.size() < 2) return reply("set_video_max_quantization invalid arguments");
        const auto quantizer = toInt(arguments[1]);
        if (!quantizer) return reply("set_video_max_quantization, unable to parse");
        _toRemoteControl(VideoMaxQuantizationRequest{*quantizer});
    };
    _unlisted["set_jingle_log_level"] = [this](const auto& arguments) {
        if (arguments.size() < 2) return reply("set_jingle_loglevel invalid arguments");
        const auto& text = arguments[1];
        const auto level = toInt(text);
        if (text.size() != 1 || !level) return reply("set_jingle_loglevel, unable to parse");
        _toRemoteControl(DiagCommand{SetJingleLogLevel{static_cast<std::uint8_t>(*level)}});
        _params.setHere(param::JingleLogLevel.name, text);
        reply("set_jingle_log_level == " + text);
    };
}

void Diagnostics::send(ApplicationType to, const DiagCommand& command) {
    _ipcController.send(to, persistence::json_serialize(command));
}

} // namespace solvane::service
