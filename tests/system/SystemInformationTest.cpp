#include "system/SystemInformation.h"

#include <sys/stat.h>

#include <algorithm>
#include <catch2/catch.hpp>

#include "common/RegKey.h"
#include "platform/state/Settings.h"
#include "support/ActAs.h"
#include "support/TestMachine.h"
#include "text/Text.h"
#include "windows.h"

TEST_CASE("the computer tells who it is") {
    const TestMachine machine;
    const SystemInformation system;
    CHECK(system.getOsName() == L"Windows 10 Pro x86 ");
    CHECK(system.getOsVersion() == L"10.0 (Build 19045)");
    CHECK_FALSE(system.getHostName().empty());
    CHECK_FALSE(system.getProcessorName().empty());
    CHECK_FALSE(system.getSystemModel().empty());
    CHECK(system.getMacAddresses().size() == system.getNetworkAdapters().size() * 14 - 2);
}

TEST_CASE("every system has the name and version that technicians know it by") {
    const TestMachine machine;
    struct Row {
        const char* version;
        const char* type;
        const char* edition;
        const char* suites;
        const wchar_t* name;
        const wchar_t* shownVersion;
    };
    constexpr Row rows[] = {
        {"10.0.22631", "1", "101", "0", L"Windows 11 Home x86 ", L"10.0 (Build 22631)"},
        {"10.0.19045", "1", "9999", "0", L"Windows 10 An unknown product x86 ", L"10.0 (Build 19045)"},
        {"10.0.20348", "3", "7", "0", L"Windows Server Standard Edition (full installation) x86 ",
         L"10.0 (Build 20348)"},
        {"6.3.9600", "3", "21", "0", L"Windows Storage Server 2012 R2 Standard x86 ", L"6.3 (Build 9600)"},
        // An edition without a name leaves its blank.
        {"6.2.9200", "1", "101", "0", L"Windows 8  x86 ", L"6.2 (Build 9200)"},
        {"6.1.7601 Service Pack 1", "3", "7", "0",
         L"Windows Server 2008 R2 (Server Standard Edition (full installation)) x86 ",
         L"6.1Service Pack 1 (Build 7601)"},
        {"5.2.3790 R2", "3", "0", "128", L"Windows Server 2003 R2 Datacenter Edition ", L"5.2 (Build 3790)"},
        {"5.1.2600", "1", "0", "512", L"Windows XP Home Edition ", L"5.1 (Build 2600)"},
        {"4.0.1381 Service Pack 3", "1", "0", "0", L"Windows NT Workstation 4.0",
         L"4.0Service Pack 3 (Build 1381)"},
        {"4.10.2222  A ", "1", "0", "0", L"Windows 98 SE ", L"4.10"},
    };
    const SystemInformation system;
    for (const auto& row : rows) {
        INFO(row.version << ", type " << row.type << ", edition " << row.edition);
        REQUIRE(platform::setSetting("system-version", row.version));
        REQUIRE(platform::setSetting("system-type", row.type));
        REQUIRE(platform::setSetting("edition", row.edition));
        REQUIRE(platform::setSetting("suites", row.suites));
        CHECK(system.getOsName() == row.name);
        CHECK(system.getOsVersion() == row.shownVersion);
    }
}

TEST_CASE("the network adapters are those that stay with the computer") {
    for (const auto& adapter : SystemInformation().getNetworkAdapters()) {
        const auto name = text::toUtf8(adapter.description);
        INFO(name);
        CHECK((name == "lo" || std::filesystem::exists("/sys/class/net/" + name + "/device")));
    }
}

TEST_CASE("A program on a drive that does not answer is described without its version") {
    const TestMachine machine;
    const auto program = machine.folder() / "silent";
    REQUIRE(mkfifo(program.c_str(), 0600) == 0);
    common::util::RegKey key;
    REQUIRE(RegCreateKeyExW(HKEY_CURRENT_USER,
                            L"SOFTWARE\\Clients\\StartMenuInternet\\Silent\\shell\\open\\command", 0, nullptr,
                            REG_OPTION_NON_VOLATILE, KEY_ALL_ACCESS, nullptr, key.receive(),
                            nullptr) == ERROR_SUCCESS);
    const auto command = text::toWide(program.string());
    REQUIRE(common::util::writeText(key.get(), L"", command) == ERROR_SUCCESS);
    const auto browsers = SystemInformation().getBrowsers();
    CHECK(std::count(browsers.begin(), browsers.end(), platform::BrowserInfo{L"Silent", command, {}}) == 1);
}

TEST_CASE("the host id stays the same until a fact of the computer changes") {
    const TestMachine machine;
    const auto id = common::computeHostId();
    CHECK(id.size() == 32);
    CHECK(id.find_first_not_of("0123456789abcdef") == std::string::npos);
    CHECK(common::computeHostId() == id);

    const ActAs administrator(platform::systemIdentity());
    HKEY key = nullptr;
    REQUIRE(RegCreateKeyExW(HKEY_LOCAL_MACHINE,
                            L"SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\WindowsUpdate\\OemInfo", 0,
                            nullptr, 0, KEY_WRITE, nullptr, &key, nullptr) == ERROR_SUCCESS);
    const std::wstring model = L"Another model";
    RegSetValueExW(key, L"WbemProduct", 0, REG_SZ, reinterpret_cast<const BYTE*>(model.c_str()),
                   static_cast<DWORD>((model.size() + 1) * sizeof(wchar_t)));
    RegCloseKey(key);
    CHECK(SystemInformation().getSystemModel() == model);
    CHECK(common::computeHostId() != id);
}
