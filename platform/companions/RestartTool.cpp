// Takes one program through a restart of the computer, while the computer runs on:
//
//     rmlogotest.exe PROCESS
//
// A normal program stays closed. A Windows service is started again, as at the start of the computer.

#include <chrono>
#include <cstdio>
#include <exception>
#include <optional>
#include <thread>

#include "platform/desktop/MachineMessages.h"
#include "platform/machine/ServiceControl.h"
#include "platform/machine/Services.h"
#include "text/Number.h"
#include "winsvc.h"
#include "winuser.h"

namespace {

using namespace std::chrono_literals;
using namespace platform;

// Refuses 0 and the largest number: they stand for several processes or all of them.
std::optional<DWORD> readProcessId(const char* text) {
    const auto id = text::toNumber<DWORD>(text);
    return id != 0U && id != 0xFFFFFFFF ? id : std::nullopt;
}

std::optional<Service> findServiceOf(DWORD process) {
    for (const auto& service : services()) {
        if (!service.isStopped() && service.process && service.process->id == process) return service;
    }
    return std::nullopt;
}

bool restartService(const Service& service) {
    constexpr auto patience = 60s;
    constexpr auto timeUntilStart = 3s;
    postControl(service.id, {SERVICE_CONTROL_SHUTDOWN});
    const auto latest = std::chrono::steady_clock::now() + patience;
    while (!findService(service.id).value_or(service).isStopped()) {
        if (std::chrono::steady_clock::now() > latest) return false;
        std::this_thread::sleep_for(20ms);
    }
    std::this_thread::sleep_for(timeUntilStart);
    const auto manager = OpenSCManagerW(nullptr, nullptr, SC_MANAGER_CONNECT);
    const auto handle = OpenServiceW(manager, service.name.c_str(), SERVICE_START);
    const bool isStarted = StartServiceW(handle, 0, nullptr);
    CloseServiceHandle(handle);
    CloseServiceHandle(manager);
    return isStarted;
}

bool endProgram(DWORD process) {
    return postToProcess(process, WM_QUERYENDSESSION, 0, ENDSESSION_CLOSEAPP) &&
           postToProcess(process, WM_ENDSESSION, TRUE, ENDSESSION_CLOSEAPP);
}

} // namespace

int main(int count, char** arguments) try {
    const auto process = count == 2 ? readProcessId(arguments[1]) : std::nullopt;
    if (!process) {
        std::fputs("usage: rmlogotest.exe PROCESS, with the id of one program\n", stderr);
        return 1;
    }
    const auto service = findServiceOf(*process);
    return (service ? restartService(*service) : endProgram(*process)) ? 0 : 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
