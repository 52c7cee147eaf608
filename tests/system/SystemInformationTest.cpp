#include "system/SystemInformation.h"

#include <catch2/catch.hpp>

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

TEST_CASE("the network adapters are those that stay with the computer") {
    for (const auto& adapter : SystemInformation().getNetworkAdapters()) {
        const auto name = text::toUtf8(adapter.description);
        INFO(name);
        CHECK((name == "lo" || std::filesystem::exists("/sys/class/net/" + name + "/device")));
    }
}

TEST_CASE("the host id stays the same until a fact of the computer changes") {
    const TestMachine machine;
    const auto id = common::computeHostId();
    CHECK(id.size() == 32);
    CHECK(id.find_first_not_of("0123456789abcdef") == std::string::npos);
    CHECK(common::computeHostId() == id);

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
