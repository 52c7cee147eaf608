#include "support/ServiceMachine.h"

#include <fstream>

#include "platform/state/Sessions.h"
#include "platform/system/ProcessTable.h"
#include "support/Built.h"
#include "support/Installation.h"
#include "text/Quoting.h"
#include "text/Text.h"

ServiceMachine::ServiceMachine()
    : _administrator({platform::consoleSession()->user->sid, 1, true}),
      _manager(OpenSCManagerW(nullptr, nullptr, SC_MANAGER_ALL_ACCESS)) {}

ServiceMachine::~ServiceMachine() {
    CloseServiceHandle(_manager);
}

SC_HANDLE ServiceMachine::create(const std::wstring& name, const std::string& option, DWORD start) const {
    const auto command = text::quoted(text::toWide(built("tests/TestService"))) + L' ' +
                         text::quoted(text::toWide(logOf(name).string())) + L' ' + text::toWide(option);
    return CreateServiceW(_manager, name.c_str(), name.c_str(), SERVICE_ALL_ACCESS, SERVICE_WIN32_OWN_PROCESS,
                          start, SERVICE_ERROR_NORMAL, command.c_str(), nullptr, nullptr, L"Tcpip\0", nullptr,
                          nullptr);
}

void ServiceMachine::setRecovery(SC_HANDLE service, DWORD delay) {
    SC_ACTION action{SC_ACTION_RESTART, delay};
    SERVICE_FAILURE_ACTIONSW recovery{INFINITE, nullptr, nullptr, 1, &action};
    ChangeServiceConfig2W(service, SERVICE_CONFIG_FAILURE_ACTIONS, &recovery);
}

DWORD ServiceMachine::state(SC_HANDLE service) {
    SERVICE_STATUS status{};
    return QueryServiceStatus(service, &status) ? status.dwCurrentState : 0;
}

std::vector<std::string> ServiceMachine::notes(const std::wstring& name, std::size_t count) const {
    std::vector<std::string> lines;
    waitFor([&] {
        lines.clear();
        std::ifstream file(logOf(name));
        for (std::string line; std::getline(file, line);) lines.push_back(line);
        return lines.size() >= count;
    });
    return lines;
}

void ServiceMachine::forgetNotes(const std::wstring& name) const {
    std::filesystem::remove(logOf(name));
}

std::vector<DWORD> ServiceMachine::running(const std::string& program) {
    std::vector<DWORD> processes;
    for (const auto& process : platform::runningProcesses()) {
        if (process.executable.filename() == program) processes.push_back(process.id);
    }
    return processes;
}

bool ServiceMachine::waitFor(const std::function<bool()>& condition) {
    return Installation::waitFor(condition);
}

std::filesystem::path ServiceMachine::logOf(const std::wstring& name) const {
    return folder() / ("notes of " + text::toUtf8(name));
}
