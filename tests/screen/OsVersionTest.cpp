#include "screen/runtime/OsVersion.h"

#include <catch2/catch.hpp>

#include "screen/runtime/Results.h"
#include "support/TestMachine.h"

TEST_CASE("Each system has its name, from what it tells about itself") {
    const TestMachine machine;
    CHECK(QDMGetOSName(QDMGetOSVersion()) == "Windows 10 Pro");

    const struct {
        DWORD major, minor;
        BYTE type;
        WORD suites;
        DWORD product;
        const wchar_t* registeredType;
        bool isExtended;
        const char* name;
    } systems[] = {
        {10, 0, 1, 0, 101, L"", true, "Windows 10"},
        {10, 0, 3, 0, 7, L"", true, "Windows Server 2016"},
        {6, 3, 1, 0, 0x64, L"", true, "Windows 8.1 Single language"},
        {6, 2, 3, 0, 7, L"", true, "Windows Server 2012 Standard"},
        {6, 1, 1, 0, 0x30, L"", true, "Windows 7 Professional"},
        {6, 1, 3, 0, 0x0D, L"", true, "Windows Server 2008 R2 Standard Edition Core"},
        {6, 0, 3, 0, 0x19, L"", true, "Windows Small Business Server 2008 Premium Edition"},
        {6, 0, 1, 0, 1, L"", true, "Windows Vista Ultimate"},
        {5, 2, 3, 0x80, 0, L"", true, "Windows Server 2003 Datacenter Edition"},
        {5, 2, 1, 0, 0, L"WinNT", true, "Windows XP Professional"},
        {5, 1, 1, 0x200, 0, L"", true, "Windows XP Home"},
        {4, 0, 0, 0, 0, L"LanmanNT", false, "Windows NT Advanced Server"},
    };
    for (const auto& system : systems) {
        common::OsFacts facts;
        facts.version.dwPlatformId = VER_PLATFORM_WIN32_NT;
        facts.version.dwMajorVersion = system.major;
        facts.version.dwMinorVersion = system.minor;
        facts.version.wProductType = system.type;
        facts.version.wSuiteMask = system.suites;
        facts.product = system.product;
        facts.registeredType = system.registeredType;
        facts.isExtended = system.isExtended;
        CHECK(QDMGetOSName(QDMGetOSVersion(facts, false)) == system.name);
    }
    common::OsFacts vista;
    vista.version.dwMajorVersion = 6;
    vista.version.wProductType = VER_NT_WORKSTATION;
    CHECK(QDMGetOSName(QDMGetOSVersion(vista, true)) == "Windows Preinstallation Environment v2.0");
}

TEST_CASE("A result of the screen library has a text and a number") {
    CHECK(QDMMapWindowsError(32) == 0x83FF000B);
    CHECK(QDMMapWindowsError(1234) == 1234);
    CHECK(QDMGetErrorText(0x83FF0007) == "Operation timed out. (0x83FF0007)");
    CHECK(QDMGetErrorText(0x83FF0012) == "An unknown error occurred. (0x83FF0012)");
    CHECK(QDMGetErrorText(5) == "Access is denied. (5)");
    CHECK(QDMGetErrorText(54321) == " (54321)");
}
