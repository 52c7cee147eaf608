#pragma once

#include <chrono>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "support/ActAs.h"
#include "support/TestMachine.h"
#include "windows.h"

// A simulated machine with Windows services of tests/programs/TestService.cpp. The test runs as its
// administrator.
class ServiceMachine {
public:
    ServiceMachine();
    ~ServiceMachine();

    const std::filesystem::path& folder() const { return _machine.folder(); }
    SC_HANDLE manager() const { return _manager; }

    // The caller must close the handle.
    SC_HANDLE create(const std::wstring& name, const std::string& option = {},
                     DWORD start = SERVICE_DEMAND_START) const;
    // After each failure, the service starts again after this delay in milliseconds.
    static void setRecovery(SC_HANDLE service, DWORD delay);
    static DWORD state(SC_HANDLE service);

    // Waits until the service has written this number of lines, and returns them.
    std::vector<std::string> notes(const std::wstring& name, std::size_t count) const;
    void forgetNotes(const std::wstring& name) const;

    // The processes of the machine that run this program.
    static std::vector<DWORD> running(const std::string& program = "TestService");
    static bool waitFor(const std::function<bool()>& condition);

private:
    std::filesystem::path logOf(const std::wstring& name) const;

    const TestMachine _machine;
    const ActAs _administrator;
    const SC_HANDLE _manager;
};
