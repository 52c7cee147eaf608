#pragma once

#include <cstdint>
#include <string>
#include <variant>

// Messages that concern the processes themselves, whatever their kind.
namespace interprocess::ipcmessages {

// The process checker asks, to hear whether the main process still works.
struct ProcessVersionRequest {};
struct ProcessVersionResponse {
    std::string version;
};

// The process checker stops watching when it hears this.
struct QuitRequest {
    bool finalQuit = true;
    bool uninstallNecessary = false;
};

// The agent's programs are about to be replaced, or that has failed.
struct UpdateStatusChanged {
    enum class Status : std::int32_t { Started, Failed };
    Status status = Status::Started;
};

struct SetLogLevel {
    std::uint32_t level = 0;
};
struct SimulateCrash {};
struct SimulateMediaSessionError {};
struct SimulateBrokenDataChannel {};
struct SimulateScreenCaptureError {};
// The media library's own log.
struct SetJingleLogLevel {
    std::uint8_t level = 0;
};

// What the technician typed as a diagnostics command.
struct DiagCommand {
    std::variant<SetLogLevel, SimulateCrash, SimulateMediaSessionError, SimulateBrokenDataChannel,
                 SimulateScreenCaptureError, SetJingleLogLevel>
        command;
};

} // namespace interprocess::ipcmessages
