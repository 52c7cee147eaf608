#include <dlfcn.h>

#include <catch2/catch.hpp>
#include <fstream>

#include "common/Constants.h"
#include "common/RegKey.h"
#include "support/ActAs.h"
#include "support/Built.h"
#include "support/LogLines.h"
#include "support/TestMachine.h"
#include "system/AgentPrograms.h"
#include "system/Cleanup.h"
#include "system/CredentialProviderInstaller.h"
#include "system/FileVersion.h"
#include "system/ProgramStart.h"
#include "system/Services.h"
#include "text/Quoting.h"
#include "text/Text.h"

using namespace common;

namespace {

namespace fs = std::filesystem;

constexpr auto providerKey =
    L"SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Authentication\\Credential Providers\\"
    L"{5de81d42-ce2b-4a7e-b1b7-1312fa11c82b}";
constexpr auto serverKey = L"CLSID\\{5de81d42-ce2b-4a7e-b1b7-1312fa11c82b}\\InprocServer32";

std::wstring read(HKEY root, const wchar_t* path, const wchar_t* name = L"") {
    util::RegKey key;
    if (RegOpenKeyExW(root, path, 0, KEY_READ, key.receive()) != ERROR_SUCCESS) return L"no key";
    return util::readText(key.get(), name).value_or(L"no value");
}

fs::path installedFile() {
    return util::getSystemDirectory() / "VeyradeskUnlock32.dll";
}

void addService(const wchar_t* name, const fs::path& folder) {
    const auto command =
        text::quoted(text::toWide((folder / "VeyradeskProcessChecker.exe").string())) + L" -Service";
    const serviceutils::ServiceHandle manager(OpenSCManagerW(nullptr, nullptr, SC_MANAGER_ALL_ACCESS));
    REQUIRE(serviceutils::ServiceHandle(CreateServiceW(
        manager.get(), name, name, SERVICE_ALL_ACCESS, SERVICE_WIN32_OWN_PROCESS, SERVICE_AUTO_START,
        SERVICE_ERROR_NORMAL, command.c_str(), nullptr, nullptr, nullptr, nullptr, nullptr)));
}

bool isOnMachine() {
    const bool isRegistered = read(HKEY_LOCAL_MACHINE, providerKey) == L"SolvaneCredProv";
    CHECK(fs::exists(installedFile()) == isRegistered);
    return isRegistered;
}

} // namespace

TEST_CASE("The logon screen finds and loads an installed provider") {
    const TestMachine machine;
    const ActAs service(platform::systemIdentity());
    const LogLines log;
    CredentialProviderInstaller installer(built("bin"));
    installer.install();
    CHECK(read(HKEY_LOCAL_MACHINE, providerKey) == L"SolvaneCredProv");
    CHECK(read(HKEY_CLASSES_ROOT, L"CLSID\\{5de81d42-ce2b-4a7e-b1b7-1312fa11c82b}") == L"SolvaneCredProv");
    CHECK(read(HKEY_CLASSES_ROOT, serverKey, L"ThreadingModel") == L"Apartment");
    const auto file = util::getSystemDirectory() / text::toUtf8(read(HKEY_CLASSES_ROOT, serverKey));
    void* const provider = dlopen(file.c_str(), RTLD_NOW);
    REQUIRE(provider);
    CHECK(dlsym(provider, "DllGetClassObject"));
    dlclose(provider);

    installer.uninstall();
    CHECK_FALSE(isOnMachine());
    CHECK(read(HKEY_CLASSES_ROOT, L"CLSID\\{5de81d42-ce2b-4a7e-b1b7-1312fa11c82b}") == L"no key");
    CHECK(log.find("CredentialProvider uninstalled successfully").size() == 1);
}

TEST_CASE("The last of several agents removes the provider") {
    const TestMachine machine;
    const ActAs service(platform::systemIdentity());
    CredentialProviderInstaller installer(built("bin"));
    installer.install();
    REQUIRE(isOnMachine());

    // Of this agent itself, which lies among the others, of a customer's session, and of another company's.
    fs::create_directory_symlink(util::getModuleDirectory().parent_path(), util::agentsFolder());
    addService(L"VDKRemoteSupport_1001", util::getModuleDirectory());
    addService(L"VDKRemoteSupport_attended", machine.folder() / "session");
    fs::create_directory(util::agentsFolder() / "1002");
    addService(L"VDKRemoteSupport_1002", util::agentsFolder() / "1002");
    installer.uninstall();
    CHECK(isOnMachine());

    // It is on its way out, too.
    REQUIRE(std::ofstream(util::removalMark(util::agentsFolder() / "1002")));
    installer.uninstall();
    CHECK_FALSE(isOnMachine());
    fs::remove_all(util::agentsFolder() / "1002");
}

TEST_CASE("An agent's start brings back what is missing of the provider, and what an update has brought") {
    const TestMachine machine;
    const ActAs service(platform::systemIdentity());
    CredentialProviderInstaller installer(built("bin"));
    installer.install();
    REQUIRE(isOnMachine());
    SECTION("all, as an agent of an earlier version has removed it") {
        installer.uninstall();
        REQUIRE_FALSE(isOnMachine());
    }
    SECTION("its file") {
        fs::remove(installedFile());
    }
    SECTION("its newer version") {
        std::ofstream(installedFile()) << "of an earlier agent";
    }
    SECTION("its registration") {
        REQUIRE(RegDeleteKeyExW(HKEY_LOCAL_MACHINE, providerKey, KEY_WOW64_64KEY, 0) == ERROR_SUCCESS);
    }
    installer.install();
    CHECK(isOnMachine());
    CHECK(getFileVersion(text::toWide(installedFile().string())) == clientVersion);
}

TEST_CASE("A failed installation is taken back") {
    const TestMachine machine;
    const ActAs service(platform::systemIdentity());
    const LogLines log;
    SECTION("without the provider's file") {
        CredentialProviderInstaller(machine.folder()).install();
        CHECK(log.find("unable to find credential provider: '").size() == 1);
        CHECK(log.find("unable to install credential provider: 2").size() == 1);
    }
    SECTION("in the middle of the registration") {
        // No lasting class can be entered below it.
        util::RegKey classes;
        REQUIRE(RegCreateKeyExW(HKEY_CLASSES_ROOT, L"CLSID", 0, nullptr, REG_OPTION_VOLATILE, KEY_WRITE,
                                nullptr, classes.receive(), nullptr) == ERROR_SUCCESS);
        CredentialProviderInstaller(built("bin")).install();
        CHECK(log.find("unable to register credential provider").size() == 1);
    }
    CHECK_FALSE(isOnMachine());
    CHECK(read(HKEY_LOCAL_MACHINE, providerKey) == L"no key");
}

TEST_CASE("Agents install one after the other, and nobody else can hold them up") {
    const TestMachine machine;
    const LogLines log;
    const ActAs service(platform::systemIdentity());
    CredentialProviderInstaller installer(built("bin"));
    const ScopedHandle busy(CredentialProviderInstaller::createMutex());
    REQUIRE(WaitForSingleObject(busy.get(), 0) == WAIT_OBJECT_0);
    installer.install();
    CHECK_FALSE(isOnMachine());
    CHECK(log.find("unable to lock credential provider mutex for install").size() == 1);
    ReleaseMutex(busy.get());
    installer.install();
    CHECK(isOnMachine());

    RevertToSelf();
    CHECK(CredentialProviderInstaller::createMutex() == nullptr);
    CHECK(GetLastError() == ERROR_ACCESS_DENIED);
}
