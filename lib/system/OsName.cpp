#include "system/OsName.h"

#include <algorithm>
#include <iterator>

#include "system/RegistryReaders.h"

namespace common {
namespace {

// The versions in which an edition has another name.
enum class When { Never, VersionTen, VersionEight, VersionTenOrEight };

struct Edition {
    DWORD product;
    const wchar_t* name;
    const wchar_t* otherName = nullptr;
    When when = When::Never;
};
constexpr Edition editions[] = {
    {1, L"Ultimate Edition"},
    {2, L"Home Basic Edition"},
    {3, L"Home Premium Edition"},
    {4, L"Enterprise Edition", L"Enterprise", When::VersionTen},
    {5, L"Home Basic N Edition"},
    {6, L"Business Edition"},
    {7, L"Server Standard Edition (full installation)"},
    {8, L"Server Datacenter Edition (full installation)"},
    {9, L"Small Business Server"},
    {10, L"Server Enterprise Edition (full installation)"},
    {11, L"Starter Edition"},
    {12, L"Server Datacenter Edition (core installation)"},
    {13, L"Server Standard Edition (core installation)"},
    {14, L"Server Enterprise Edition (core installation)"},
    {15, L"Server Enterprise Edition for Itanium-based Systems"},
    {16, L"Business N Edition"},
    {17, L"Web Server Edition"},
    {18, L"Cluster Server Edition"},
    {19, L"Home Server Edition"},
    {20, L"Storage Server Express Edition"},
    {21, L"Storage Server Standard Edition", L"Standard", When::VersionEight},
    {22, L"Storage Server Workgroup Edition", L"Workgroup", When::VersionEight},
    {23, L"Storage Server Enterprise Edition"},
    {24, L"Server for Small Business Edition"},
    {25, L"Small Business Server Premium Edition"},
    {26, L"Home Premium N Edition"},
    {27, L"Enterprise N Edition"},
    {28, L"Ultimate N"},
    {29, L"Web Server Edition (core installation)"},
    {30, L"Essential Business Server Management Server"},
    {31, L"Essential Business Server Security Server"},
    {32, L"Essential Business Server Messaging Server"},
    {33, L"Server Foundation", L"Foundation", When::VersionEight},
    {34, L"Home Server 2011"},
    {35, L"Server 2008 without Hyper-V for Windows Essential Server Solutions"},
    {36, L"Server Standard Edition without Hyper-V (full installation)"},
    {37, L"Server Datacenter Edition without Hyper-V (full installation)"},
    {38, L"Server Enterprise Edition without Hyper-V (full installation)"},
    {39, L"Server Datacenter Edition without Hyper-V (core installation)"},
    {40, L"Server Standard Edition without Hyper-V (core installation)"},
    {41, L"Server Enterprise Edition without Hyper-V (core installation)"},
    {42, L"Microsoft Hyper-V Server"},
    {43, L"Storage Server Express (core installation)"},
    {44, L"Storage Server Standard (core installation)"},
    {45, L"Storage Server Workgroup (core installation)"},
    {46, L"Storage Server Enterprise (core installation)"},
    {47, L"Starter N"},
    {48, L"Professional", L"Pro", When::VersionTenOrEight},
    {49, L"Professional N", L"Pro N ", When::VersionEight},
    {50, L"Small Business Server 2011 Essentials", L"Essentials", When::VersionEight},
    {51, L"Server For SB Solutions"},
    {52, L"Server Solutions Premium"},
    {53, L"Server Solutions Premium (core installation)"},
    {54, L"Server For SB Solutions EM"},
    {55, L"Server For SB Solutions EM"},
    {56, L"MultiPoint Server"},
    {59, L"Essential Server Solution Management"},
    {60, L"Essential Server Solution Additional"},
    {61, L"Essential Server Solution Management SVC"},
    {62, L"Essential Server Solution Additional SVC"},
    {63, L"Small Business Server Premium (core installation)"},
    {64, L"Server Hyper Core V"},
    {72, L"Server Enterprise (evaluation installation)"},
    {76, L"MultiPoint Server Standard (full installation)", L"Standard", When::VersionEight},
    {77, L"MultiPoint Server Premium (full installation)"},
    {79, L"Server Standard (evaluation installation)"},
    {80, L"Server Datacenter (evaluation installation)"},
    {84, L"Enterprise N (evaluation installation)"},
    {95, L"Storage Server Workgroup (evaluation installation)"},
    {96, L"Storage Server Standard (evaluation installation)"},
    {97, L"ARM"},
    {98, L"N"},
    {99, L"China"},
    {100, L"Single Language"},
    {101, L"", L"Home", When::VersionTen},
    {103, L"Professional with Media Center"},
    {121, L"Education"},
    {0xABCDABCD, L"Unlicensed"},
};

bool holds(When when, const OSVERSIONINFOW& version) {
    const bool isTen = version.dwMajorVersion == 10;
    const bool isEight = version.dwMinorVersion == 2 || version.dwMinorVersion == 3;
    return (isTen && (when == When::VersionTen || when == When::VersionTenOrEight)) ||
           (isEight && (when == When::VersionEight || when == When::VersionTenOrEight));
}

std::wstring editionOf(const OsFacts& facts) {
    const auto* const edition =
        std::find_if(std::begin(editions), std::end(editions),
                     [&](const Edition& each) { return each.product == facts.product; });
    if (edition == std::end(editions)) return L"An unknown product";
    return holds(edition->when, facts.version) ? edition->otherName : edition->name;
}

std::wstring nameBeforeNt(const OSVERSIONINFOW& version) {
    if (version.dwMajorVersion != 4) return {};
    const wchar_t release = version.szCSDVersion[0] ? version.szCSDVersion[1] : L'\0';
    switch (version.dwMinorVersion) {
        case 0:
            return release == L'B' || release == L'C' ? L"95 OSR2 " : L"95 ";
        case 10:
            return release == L'A' ? L"98 SE " : L"98 ";
        case 90:
            return L"Millennium Edition";
        default:
            return {};
    }
}

std::wstring nameOfNt(const OsFacts& facts) {
    const auto& version = facts.version;
    const bool isWorkstation = version.wProductType == VER_NT_WORKSTATION;
    const auto major = version.dwMajorVersion, minor = version.dwMinorVersion;
    if (major <= 4) return L"NT ";
    if (major == 5) {
        if (minor == 0) return L"2000 ";
        if (minor == 1) return L"XP ";
        if (minor != 2) return {};
        if (facts.isServerR2) return L"Server 2003 R2 ";
        return isWorkstation && facts.architecture == PROCESSOR_ARCHITECTURE_AMD64
                   ? L"XP Professional x64 Edition "
                   : L"Server 2003 ";
    }
    if (major == 6) {
        const bool isStorageServer = facts.product == 21 || facts.product == 22;
        switch (minor) {
            case 0:
                return isWorkstation ? L"Vista " : L"Server 2008 ";
            case 1:
                if (isWorkstation) return L"7 ";
                return version.wProductType == VER_NT_DOMAIN_CONTROLLER ? L"Server 2011 "
                                                                        : L"Server 2008 R2 ";
            case 2:
                if (isWorkstation) return L"8 ";
                return facts.product == 76 ? L"Multipoint Server 2012 " : L"Server 2012 ";
            case 3:
                if (isWorkstation) return L"8.1 ";
                return isStorageServer ? L"Storage Server 2012 R2 " : L"Server 2012 R2 ";
            default:
                return {};
        }
    }
    if (major == 10 && minor == 0 && isWorkstation) return version.dwBuildNumber < 22000 ? L"10 " : L"11 ";
    return {};
}

// What systems were called by before they had editions.
std::wstring suiteOf(const OsFacts& facts) {
    const auto& version = facts.version;
    const auto has = [&](WORD suite) { return (version.wSuiteMask & suite) != 0; };
    const auto choose = [&](const wchar_t* datacenter, const wchar_t* enterprise, const wchar_t* otherwise) {
        return has(VER_SUITE_DATACENTER) ? datacenter : has(VER_SUITE_ENTERPRISE) ? enterprise : otherwise;
    };
    if (version.wProductType == VER_NT_WORKSTATION) {
        if (version.dwMajorVersion == 4) return L"Workstation 4.0 ";
        return has(VER_SUITE_PERSONAL) ? L"Home Edition " : L"Professional ";
    }
    if (version.dwMajorVersion == 5 && version.dwMinorVersion == 0)
        return choose(L"Datacenter Server ", L"Advanced Server ", L"Server ");
    if (version.dwMajorVersion == 5 && version.dwMinorVersion == 2) {
        if (facts.architecture == PROCESSOR_ARCHITECTURE_IA64)
            return choose(L"Datacenter Edition for Itanium-based Systems",
                          L"Enterprise Edition for Itanium-based Systems", L"");
        if (facts.architecture == PROCESSOR_ARCHITECTURE_AMD64)
            return choose(L"Datacenter x64 Edition ", L"Enterprise x64 Edition ", L"Standard x64 Edition ");
        return choose(L"Datacenter Edition ", L"Enterprise Edition ",
                      version.wSuiteMask == VER_SUITE_BLADE ? L"Web Edition " : L"Standard Edition ");
    }
    return has(VER_SUITE_ENTERPRISE) ? L"Server 4.0, Enterprise Edition " : L"Server 4.0 ";
}

std::wstring architectureOf(const OsFacts& facts) {
    switch (facts.architecture) {
        case PROCESSOR_ARCHITECTURE_INTEL:
            return L"x86 ";
        case PROCESSOR_ARCHITECTURE_IA64:
            return L"Itanium ";
        case PROCESSOR_ARCHITECTURE_AMD64:
            return L"x64 ";
        default:
            return {};
    }
}

std::wstring typeOfOldNt(const OsFacts& facts) {
    std::wstring type;
    if (facts.registeredType == L"WINNT") type = L"Workstation ";
    if (facts.registeredType == L"LANMANNT") type = L"Server ";
    if (facts.registeredType == L"SERVERNT") type = L"Advanced Server ";
    return type + std::to_wstring(facts.version.dwMajorVersion) + L'.' +
           std::to_wstring(facts.version.dwMinorVersion);
}

} // namespace

std::optional<OsFacts> readOsFacts() {
    OsFacts facts;
    auto& version = facts.version;
    version.dwOSVersionInfoSize = sizeof(OSVERSIONINFOEXW);
    facts.isExtended = GetVersionExW(&version);
    // Old systems fill only the shorter record.
    if (!facts.isExtended) version.dwOSVersionInfoSize = sizeof(OSVERSIONINFOW);
    if (!facts.isExtended && !GetVersionExW(&version)) return {};
    facts.registeredType = GetRegistryKeyString(
        HKEY_LOCAL_MACHINE, L"SYSTEM\\CurrentControlSet\\Control\\ProductOptions", L"ProductType");
    GetProductInfo(version.dwMajorVersion, version.dwMinorVersion, 0, 0, &facts.product);
    SYSTEM_INFO system;
    GetNativeSystemInfo(&system);
    facts.architecture = system.wProcessorArchitecture;
    facts.isServerR2 = GetSystemMetrics(SM_SERVERR2) != 0;
    return facts;
}

std::wstring composeOsName(const OsFacts& facts) {
    std::wstring name = L"Windows ";
    if (facts.version.dwPlatformId == VER_PLATFORM_WIN32s) return name + L"Win32s";
    if (facts.version.dwPlatformId == VER_PLATFORM_WIN32_WINDOWS) return name + nameBeforeNt(facts.version);
    name += nameOfNt(facts);
    if (!facts.isExtended) return name + typeOfOldNt(facts);
    if (facts.version.dwMajorVersion != 6 && facts.version.dwMajorVersion != 10) return name + suiteOf(facts);

    const auto edition = editionOf(facts);
    const auto tellsServer = [](const std::wstring& text) { return text.find(L"Server") != text.npos; };
    name += tellsServer(name) && tellsServer(edition) ? L'(' + edition + L") " : edition + L' ';
    return name + architectureOf(facts);
}

std::wstring composeOsVersion(const OSVERSIONINFOW& version, bool hasHotfix) {
    const auto text =
        std::to_wstring(version.dwMajorVersion) + L'.' + std::to_wstring(version.dwMinorVersion);
    if (version.dwPlatformId != VER_PLATFORM_WIN32_NT) return text;
    const std::wstring servicePack = version.szCSDVersion;
    const bool isCompleted = hasHotfix && version.dwMajorVersion == 4 && servicePack == L"Service Pack 6";
    return text + (isCompleted ? L"Service Pack 6a" : servicePack) + L" (Build " +
           std::to_wstring(version.dwBuildNumber & 0xFFFF) + L')';
}

} // namespace common
