#include "platform/desktop/MachineMessages.h"

#include <exception>
#include <filesystem>
#include <string>

#include "platform/desktop/MachineSocket.h"

namespace platform {
namespace {

// Without the machine's folder there are no receivers.
template <typename IsMeant>
std::size_t send(IsMeant isMeant, const MachineMessage& message) {
    try {
        return sendToMachine(isMeant, message);
    } catch (const std::exception&) {
        return 0;
    }
}

} // namespace

std::size_t postToSession(DWORD session, UINT message, WPARAM wParam, LPARAM lParam) {
    // Each receiver knows which of its windows want which sessions.
    const bool isForAll = message == WM_WTSSESSION_CHANGE;
    return send([&](DWORD candidate, DWORD) { return isForAll || candidate == session; },
                {message, wParam, lParam});
}

bool postToThread(DWORD thread, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto hasIt = [&](DWORD, DWORD process) {
        std::error_code ignored;
        return std::filesystem::exists("/proc/" + std::to_string(process) + "/task/" + std::to_string(thread),
                                       ignored);
    };
    return send(hasIt, {message, wParam, lParam, thread}) > 0;
}

bool postToProcess(DWORD process, UINT message, WPARAM wParam, LPARAM lParam) {
    return send([&](DWORD, DWORD candidate) { return candidate == process; }, {message, wParam, lParam}) > 0;
}

} // namespace platform
