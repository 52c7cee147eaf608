#include <algorithm>
#include <catch2/catch.hpp>
#include <chrono>
#include <csignal>
#include <fstream>
#include <future>
#include <map>
#include <sstream>

#include "common/AccessList.h"
#include "common/Folders.h"
#include "common/RegKey.h"
#include "common/params/JsonFileParams.h"
#include "platform/state/Accounts.h"
#include "platform/state/Settings.h"
#include "platform/system/Journal.h"
#include "support/ActAs.h"
#include "support/ForkedProcess.h"
#include "support/ServiceMachine.h"
#include "system/Cleanup.h"
#include "system/CtrlAltDelSender.h"
#include "system/ProcessMutex.h"
#include "system/ProcessState.h"
#include "system/RegistryReaders.h"
#include "system/ServiceRegistration.h"
#include "system/Services.h"
#include "system/SessionProcesses.h"
#include "text/Text.h"

using namespace common;
using namespace common::serviceutils;
using helper::ApplicationType;

namespace {

std::unique_ptr<JsonFileParams> makeParams(const std::filesystem::path& folder,
                                           const std::map<std::string, std::string>& values) {
    auto params = std::make_unique<JsonFileParams>(folder / "params.json", IParams::AccessLevel::ReadWrite);
    params->setValues(values);
    return params;
}

constexpr auto safeMode = L"SYSTEM\\CurrentControlSet\\Control\\SafeBoot\\Network\\Deaf";

} // namespace

TEST_CASE("Services are named after the kind of process and the company") {
    const TestMachine machine;
    const auto params = makeParams(machine.folder(), {{"CompanyId", "acme"}});
    CHECK(getServiceName(ApplicationType::Attended, nullptr, false) == L"VDKRemoteSupport_attended");
    CHECK(getServiceName(ApplicationType::Unattended, params.get(), false) == L"VDKRemoteSupport_acme");
    CHECK(getServiceName(ApplicationType::Unattended, params.get(), true) == L"QDMRemoteSupport_acme");
    CHECK(getServiceName(ApplicationType::CustomerAttendedApp, params.get(), false) ==
          L"VDKRemoteSupport_acme_onetime");
    CHECK(getServiceName(ApplicationType::ProcessChecker, params.get(), false).empty());
}

TEST_CASE("Only one process has a mutex, and others can ask for it") {
    const TestMachine machine;
    CHECK(ProcessMutex("4711", ProcessMutex::AsService).name() == "Global\\4711Service");
    CHECK_FALSE(ProcessMutex("4711", ProcessMutex::AsService).isHeldElsewhere());
    {
        ForkedProcess other([](const auto& tell) {
            ProcessMutex mutex("4711", ProcessMutex::AsService);
            tell(mutex.create() == ProcessMutex::CreateResult::Created ? "created" : "not created");
            Sleep(INFINITE);
            return 0;
        });
        REQUIRE(other.hear() == "created");
        ProcessMutex mutex("4711", ProcessMutex::AsService);
        CHECK(mutex.isHeldElsewhere());
        CHECK(mutex.create() == ProcessMutex::CreateResult::AlreadyExists);
        CHECK_FALSE(ProcessMutex("4711", ProcessMutex::InUserMode).isHeldElsewhere());
    }
    CHECK(ProcessMutex("4711", ProcessMutex::AsService).create() == ProcessMutex::CreateResult::Created);

    ProcessMutex service("4711", ProcessMutex::AsService);
    {
        const ActAs system(platform::systemIdentity());
        REQUIRE(service.create() == ProcessMutex::CreateResult::Created);
    }
    // Without an administrator's rights.
    const ActAs user({platform::putAccount(L"Bob", false).sid, 1, false});
    CHECK(ProcessMutex("4711", ProcessMutex::AsService).isHeldElsewhere());
    CHECK(ProcessMutex("4711", ProcessMutex::AsService).create() ==
          ProcessMutex::CreateResult::AlreadyExists);
}

TEST_CASE("A service is started, signalled, restarted and stopped by its name") {
    const ServiceMachine machine;
    CHECK(startService(L"One") == StartResult::Failed);
    CloseServiceHandle(machine.create(L"One"));
    CHECK(FindService(L"One"));
    CHECK_FALSE(FindService(L"ONE"));
    CHECK(StopService(L"One", machine.folder()));
    CHECK(startService(L"One") == StartResult::Started);
    CHECK(machine.waitFor([] { return isServiceRunning(L"One"); }));
    CHECK(startService(L"One") == StartResult::Failed);
    CHECK(ServiceMessageSender(L"One", CustomControl::UninstallYourself));
    CHECK_FALSE(ServiceMessageSender(L"Two", CustomControl::UninstallYourself));

    CHECK(restartService(L"One", machine.folder()));
    CHECK(machine.waitFor([] { return isServiceRunning(L"One"); }));
    CHECK(StopService(L"One", machine.folder()));
    CHECK_FALSE(ServiceMessageSender(L"One", CustomControl::UninstallYourself));
    CHECK(machine.notes(L"One", 7) == std::vector<std::string>{"main [One]", "control 129", "control 1",
                                                               "stopped", "main [One]", "control 1",
                                                               "stopped"});
    CHECK(deleteServiceEntry(L"One"));
    CHECK_FALSE(StopService(L"One", machine.folder()));
}

TEST_CASE("A disabled service says so") {
    const ServiceMachine machine;
    CloseServiceHandle(machine.create(L"Off", {}, SERVICE_DISABLED));
    CHECK(startService(L"Off") == StartResult::Disabled);
}

TEST_CASE("A service that ignores its stop is deleted all the same, and does not come back") {
    const ServiceMachine machine;
    CloseServiceHandle(machine.create(L"Deaf", "deaf"));
    const ActAs administrator(platform::systemIdentity());
    util::RegKey key;
    REQUIRE(RegCreateKeyExW(HKEY_LOCAL_MACHINE, safeMode, 0, nullptr, 0, KEY_WRITE, nullptr, key.receive(),
                            nullptr) == ERROR_SUCCESS);
    REQUIRE(startService(L"Deaf") == StartResult::Started);
    REQUIRE(machine.waitFor([] { return isServiceRunning(L"Deaf"); }));

    const auto start = std::chrono::steady_clock::now();
    stopAndDeleteService(L"Deaf");
    CHECK(std::chrono::steady_clock::now() - start > std::chrono::seconds(10));
    CHECK(isServiceRunning(L"Deaf"));
    CHECK(RegOpenKeyExW(HKEY_LOCAL_MACHINE, safeMode, 0, KEY_READ, key.receive()) == ERROR_FILE_NOT_FOUND);

    for (const auto process : machine.running()) common::wts::KillProcessAsync(process);
    CHECK(machine.waitFor([&] { return machine.running("services.exe").empty(); }));
    CHECK(machine.running().empty());
    CHECK(startService(L"Deaf") == StartResult::Disabled);
}

TEST_CASE("A service on its way up is not deleted before it has stopped") {
    const ServiceMachine machine;
    const ServiceHandle service(machine.create(L"Slow", "slow"));
    // It comes back only when the service has.
    const auto start = std::async(std::launch::async, [] {
        const ActAs administrator(platform::systemIdentity());
        startService(L"Slow");
    });
    REQUIRE(machine.waitFor([&] { return machine.state(service.get()) == SERVICE_START_PENDING; }));
    stopAndDeleteService(L"Slow");
    CHECK_FALSE(FindService(L"Slow"));
    CHECK(machine.notes(L"Slow", 3) == std::vector<std::string>{"main [Slow]", "control 1", "stopped"});
}

TEST_CASE("The process checker registers itself as administrator") {
    const TestMachine machine;
    const auto folder = machine.folder() / "work folder";
    std::filesystem::create_directory(folder);
    std::filesystem::current_path(folder);
    // Where a parameter says that it lies, there could be anybody's.
    const auto elsewhere = machine.folder() / "elsewhere";
    const auto params =
        makeParams(folder, {{"WorkFolder", elsewhere}, {"starterpid", "4711"}, {"ApplicationType", "4"}});
    std::filesystem::create_directory(elsewhere);
    std::ofstream(elsewhere / "VeyradeskProcessChecker.exe") << "#!/bin/sh\nexit 1\n";
    std::filesystem::permissions(elsewhere / "VeyradeskProcessChecker.exe",
                                 std::filesystem::perms::owner_all);
    const auto checker = util::getModuleDirectory() / "VeyradeskProcessChecker.exe";
    std::filesystem::remove(checker);
    CHECK(util::runProcessCheckerToRegisterItselfAsService(*params) == ERROR_FILE_NOT_FOUND);

    std::ofstream(checker) << "#!/bin/sh\nprintf '%s|' \"$@\" > arguments\nexit 183\n";
    std::filesystem::permissions(checker, std::filesystem::perms::owner_all);
    CHECK(util::runProcessCheckerToRegisterItselfAsService(*params) == ERROR_ALREADY_EXISTS);
    std::string arguments;
    std::getline(std::ifstream(folder / "arguments"), arguments);
    CHECK(arguments ==
          "-regsvc|-HasAsked|-starterpid|4711|-WorkFolder|" + folder.string() + "|-ApplicationType|4|");

    REQUIRE(platform::setSetting("consent", "decline"));
    CHECK(util::runProcessCheckerToRegisterItselfAsService(*params) == ERROR_CANCELLED);
    CHECK(util::waitForProcessExitCodeWithTimeout(GetCurrentProcess(), 0) == -1);
    std::filesystem::remove(checker);
}

TEST_CASE("The package that the client came in goes by its identifier") {
    const ServiceMachine machine;
    constexpr auto package = "{12345678-9ABC-def0-1234-56789abcdef0}";
    util::removePackage(*makeParams(machine.folder(), {{"msiinstanceguid", package}}));
    CHECK(machine.waitFor([&] {
        const auto entries = platform::journalEntries();
        return entries.size() == 1 && entries.back().text == std::string("removed the package ") + package;
    }));
}

TEST_CASE("Windows starts nothing more from the folder of a client that goes, whatever it is called there") {
    const ServiceMachine machine;
    const auto own = text::toWide((util::getModuleDirectory() / "VeyradeskProcessChecker.exe").string());
    const std::map<std::wstring, std::wstring> commands{
        {L"VDKRemoteSupport_1001", L'"' + own + L"\" -Service"},
        {L"VDKRemoteSupport_1001_onetime", L'"' + own + L"\" -Service -ApplicationType \"4\""},
        {L"VDKRemoteSupport_attended", L"\"/elsewhere/VeyradeskProcessChecker.exe\" -Service"},
        {L"Backup", L"\"/elsewhere/backup.exe\" \"" + own + L'"'},
    };
    util::RegKey runOnce;
    REQUIRE(RegCreateKeyExW(HKEY_CURRENT_USER, L"Software\\Microsoft\\Windows\\CurrentVersion\\RunOnce", 0,
                            nullptr, 0, KEY_READ | KEY_WRITE, nullptr, runOnce.receive(),
                            nullptr) == ERROR_SUCCESS);
    for (const auto& [name, command] : commands) {
        const ServiceHandle service(CreateServiceW(machine.manager(), name.c_str(), name.c_str(),
                                                   SERVICE_ALL_ACCESS, SERVICE_WIN32_OWN_PROCESS,
                                                   SERVICE_AUTO_START, SERVICE_ERROR_NORMAL, command.c_str(),
                                                   nullptr, nullptr, nullptr, nullptr, nullptr));
        REQUIRE(service);
        REQUIRE(util::writeText(runOnce.get(), name, command) == ERROR_SUCCESS);
    }

    util::removeStarts();
    std::vector<std::wstring> left, leftAtSignIn;
    for (const auto& service : getServices()) left.push_back(service.name);
    for (const auto& value : util::valuesOf(runOnce.get())) leftAtSignIn.push_back(value.name);
    std::sort(left.begin(), left.end());
    std::sort(leftAtSignIn.begin(), leftAtSignIn.end());
    const std::vector<std::wstring> others{L"Backup", L"VDKRemoteSupport_attended"};
    CHECK(left == others);
    CHECK(leftAtSignIn == others);
}

TEST_CASE("The policy for Ctrl+Alt+Del is as before, also when two clients raise it at once") {
    constexpr auto key = L"SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Policies\\System";
    const TestMachine machine;
    const auto send = [] {
        const ActAs service(platform::systemIdentity());
        CtrlAltDelSender().send();
    };
    for (int round = 0; round < 100; ++round) {
        const auto other = std::async(std::launch::async, send);
        send();
        other.wait();
        REQUIRE(getRegistryDword(key, L"SoftwareSASGeneration") == 0);
    }
}

TEST_CASE("A client that goes leaves a service alone that it may only look at") {
    const ServiceMachine machine;
    const bool isClosed = GENERATE(false, true);
    const ServiceHandle manager(OpenSCManagerW(nullptr, nullptr, SC_MANAGER_ALL_ACCESS));
    const ServiceHandle service(CreateServiceW(
        manager.get(), L"Deaf", L"Deaf", SERVICE_ALL_ACCESS, SERVICE_WIN32_OWN_PROCESS, SERVICE_DEMAND_START,
        SERVICE_ERROR_NORMAL, L"\"/usr/bin/true\"", nullptr, nullptr, nullptr, nullptr, nullptr));
    REQUIRE(service);
    const ActAs administrator(platform::systemIdentity());
    if (isClosed) {
        SECURITY_DESCRIPTOR descriptor{};
        for (const auto who : {WinLocalSystemSid, WinBuiltinAdministratorsSid, WinAuthenticatedUserSid})
            REQUIRE(allow(descriptor.Dacl, who, READ_CONTROL | SERVICE_QUERY_CONFIG | SERVICE_QUERY_STATUS));
        REQUIRE(SetServiceObjectSecurity(service.get(), DACL_SECURITY_INFORMATION, &descriptor));
    }
    util::RegKey key;
    REQUIRE(RegCreateKeyExW(HKEY_LOCAL_MACHINE, safeMode, 0, nullptr, 0, KEY_WRITE, nullptr, key.receive(),
                            nullptr) == ERROR_SUCCESS);
    CAPTURE(isClosed);
    common::util::removeStarts();
    CHECK(RegOpenKeyExW(HKEY_LOCAL_MACHINE, safeMode, 0, KEY_READ, key.receive()) == ERROR_SUCCESS);
}
