#include "screen/runtime/OsVersion.h"

#include <algorithm>
#include <array>
#include <initializer_list>
#include <iterator>
#include <utility>

#include "common/RegKey.h"
#include "screen/text/TextBuffer.h"

namespace {

enum Family : unsigned {
    Windows95 = 1,
    Windows98,
    WindowsMe,
    WindowsNt,
    Windows2000,
    WindowsXp,
    Server2003,
    Server2003R2,
    Vista,
    Server2008,
    Windows7,
    Server2008R2,
    Windows8,
    Windows81,
    Server2012,
    Server2012R2,
    Windows10,
    Server2016,
};

// The number of an edition in Windows, and in the library.
struct Edition {
    DWORD product;
    unsigned number;
};
constexpr Edition vista[] = {{0x1, 11}, {0x2, 3},  {0x3, 5},  {0x4, 9},  {0x5, 2},  {0x6, 7},
                             {0xB, 1},  {0x10, 6}, {0x1A, 4}, {0x1B, 8}, {0x1C, 10}};
constexpr Edition seven[] = {{0x1, 16}, {0x2, 4},   {0x3, 7},   {0x4, 13},  {0x5, 6},   {0xB, 1},
                             {0x1A, 9}, {0x1B, 15}, {0x1C, 18}, {0x2F, 3},  {0x30, 10}, {0x31, 12},
                             {0x42, 2}, {0x43, 5},  {0x44, 8},  {0x45, 11}, {0x46, 14}};
constexpr Edition eight[] = {{0x4, 7},  {0x1B, 8}, {0x30, 5}, {0x31, 6},
                             {0x62, 2}, {0x63, 3}, {0x64, 4}, {0x65, 1}};
constexpr Edition server2012[] = {{0x7, 3}, {0x8, 4}, {0x1E, 2}, {0x21, 1}};
constexpr Edition ten[] = {{0x4, 5}, {0x1B, 6}, {0x30, 3}, {0x31, 4}, {0x62, 2}, {0x65, 1}};
constexpr Edition server2008[] = {
    {0x7, 3},   {0x8, 8},   {0x9, 4},   {0xA, 10},  {0xC, 7},   {0xD, 2},   {0xE, 9},   {0xF, 11},
    {0x11, 16}, {0x12, 17}, {0x13, 1},  {0x14, 12}, {0x15, 13}, {0x16, 14}, {0x17, 15}, {0x18, 5},
    {0x19, 6},  {0x1D, 18}, {0x1E, 19}, {0x1F, 20}, {0x20, 21}, {0x21, 22}, {0x22, 23}, {0x23, 24},
    {0x24, 25}, {0x25, 26}, {0x26, 27}, {0x27, 28}, {0x28, 29}, {0x29, 30}, {0x2A, 31}, {0x2B, 32},
    {0x2C, 33}, {0x2D, 34}, {0x2E, 35}, {0x32, 36}, {0x33, 37}, {0x34, 38}, {0x35, 39}, {0x36, 40},
    {0x37, 41}, {0x38, 42}, {0x39, 43}, {0x3B, 45}, {0x3C, 46}, {0x3D, 47}, {0x3E, 48}, {0x3F, 44},
    {0x40, 49}, {0x41, 50}};

template <std::size_t size>
unsigned find(const Edition (&editions)[size], DWORD product) {
    const auto* const edition = std::find_if(std::begin(editions), std::end(editions),
                                             [&](const Edition& each) { return each.product == product; });
    return edition == std::end(editions) ? 0 : edition->number;
}

unsigned editionOf(Family family, DWORD product) {
    switch (family) {
        case Vista:
            return find(vista, product);
        case Windows7:
            return find(seven, product);
        case Windows8:
        case Windows81:
            return find(eight, product);
        case Server2012:
        case Server2012R2:
            return find(server2012, product);
        case Windows10:
            return find(ten, product);
        case Server2008:
        case Server2008R2:
            return find(server2008, product);
        default:
            return 0;
    }
}

// Returns the number for the first suite that the system has, or `otherwise`.
unsigned chooseBySuite(WORD suites, std::initializer_list<std::pair<WORD, unsigned>> numbers,
                       unsigned otherwise) {
    for (const auto& [suite, number] : numbers) {
        if (suites & suite) return number;
    }
    return otherwise;
}

std::pair<Family, unsigned> classifyOld(const common::OsFacts& facts, BYTE type, WORD suites) {
    const auto& version = facts.version;
    const auto minor = version.dwMinorVersion;
    const bool isWorkstation = type == VER_NT_WORKSTATION;
    if (version.dwPlatformId != VER_PLATFORM_WIN32_NT) {
        const wchar_t release = version.szCSDVersion[0] ? version.szCSDVersion[1] : L'\0';
        if (minor == 0) return {Windows95, release == L'B' || release == L'C'};
        if (minor == 10) return {Windows98, release == L'A'};
        return {WindowsMe, 0};
    }
    if (version.dwMajorVersion == 4) {
        return {WindowsNt, isWorkstation ? 1 : chooseBySuite(suites, {{VER_SUITE_ENTERPRISE, 3}}, 2)};
    }
    if (minor == 0) {
        return {Windows2000,
                isWorkstation
                    ? 1
                    : chooseBySuite(suites, {{VER_SUITE_DATACENTER, 4}, {VER_SUITE_ENTERPRISE, 3}}, 2)};
    }
    // The 64-bit XP has the version number of the server.
    if (minor == 1 || QDMEqualsIgnoringCase(facts.registeredType, L"WinNT")) {
        return {WindowsXp, chooseBySuite(suites, {{VER_SUITE_PERSONAL, 2}}, 3)};
    }
    return {facts.isServerR2 ? Server2003R2 : Server2003, chooseBySuite(suites,
                                                                        {{0x8000, 8},
                                                                         {0x4000, 7},
                                                                         {0x2000, 6},
                                                                         {VER_SUITE_BLADE, 5},
                                                                         {VER_SUITE_DATACENTER, 4},
                                                                         {VER_SUITE_ENTERPRISE, 3},
                                                                         {1, 2}},
                                                                        1)};
}

Family familyOf(DWORD major, DWORD minor, bool isWorkstation) {
    constexpr Family workstations[] = {Vista, Windows7, Windows8, Windows81};
    constexpr Family servers[] = {Server2008, Server2008R2, Server2012, Server2012R2};
    if (major >= 10) return isWorkstation ? Windows10 : Server2016;
    if (major < 6) return Family();
    const auto place = std::min<DWORD>(minor, 3);
    return isWorkstation ? workstations[place] : servers[place];
}

// Names the pre-installation environment after the Windows version to which it belongs.
unsigned preinstallationOf(const OSVERSIONINFOEXW& version) {
    const std::wstring servicePack = version.szCSDVersion;
    const auto has = [&](const wchar_t* number) {
        return servicePack == std::wstring(L"Service Pack ") + number;
    };
    if (version.dwMajorVersion == 5 && version.dwMinorVersion == 1)
        return servicePack.empty() ? 1 : has(L"1") ? 2 : 4;
    if (version.dwMajorVersion == 5 && version.dwMinorVersion == 2) return servicePack.empty() ? 3 : 5;
    if (version.dwMajorVersion == 6 && version.dwMinorVersion == 0) {
        return version.wProductType == VER_NT_WORKSTATION ? 6 : 7;
    }
    return version.dwMajorVersion > 5 ? 255 : 0;
}

constexpr const char* preinstallations[] = {"",      " v1.0", " v1.1", " v1.2",
                                            " v1.5", " v1.6", " v2.0", " v2.1"};

// The names of editions by their numbers.
using Names = std::array<const char*, 19>;
constexpr Names noEditions{};
constexpr Names editionsOf8{"",     "",       " N",          " China",       " Single language",
                            " Pro", " Pro N", " Enterprise", " Enterprise N"};
constexpr Names editionsOf2012{"", " Foundation", " Essentials", " Standard", " Datacenter"};
constexpr Names editionsOf2003{
    "", " Standard Edition", "", " Enterprise Edition", " Datacenter Edition", " Web Edition"};
constexpr struct {
    const char* name;
    Names editions;
} families[] = {
    {"", noEditions},
    {" 95", {"", " OSR2"}},
    {" 98", {"", " SE"}},
    {" ME", noEditions},
    {" NT", {"", " Workstation", " Server", " Advanced Server"}},
    {" 2000", {"", " Professional", " Server", " Advanced Server", " Server Datacenter Edition"}},
    {" XP", {"", " Starter", " Home", " Professional", " Media Center Edition", " Tablet PC Edition"}},
    {" Server 2003", editionsOf2003},
    {" Server 2003 R2", editionsOf2003},
    {" Vista",
     {"", " Starter", " Home Basic N", " Home Basic", " Home Premium N", " Home Premium", " Business N",
      " Business", " Enterprise N", " Enterprise", " Ultimate N", " Ultimate"}},
    {" Server 2008", noEditions},
    {" 7",
     {"", " Starter", " Starter E", " Starter N", " Home Basic", " Home Basic E", " Home Basic N",
      " Home Premium", " Home Premium E", " Home Premium N", " Professional", " Professional E",
      " Professional N", " Enterprise", " Enterprise E", " Enterprise N", " Ultimate", " Ultimate E",
      " Ultimate N"}},
    {" Server 2008 R2", noEditions},
    {" 8", editionsOf8},
    {" 8.1", editionsOf8},
    {" Server 2012", editionsOf2012},
    {" Server 2012R2", editionsOf2012},
    {" 10", {"", "", " N", " Pro", " Pro N", " Enterprise", " Enterprise N"}},
    {" Server 2016", noEditions},
};

// A word that some editions of Server 2008 have in the middle of their names.
struct Word {
    const char* text;
    std::initializer_list<unsigned> editions;
};

std::string choose(std::initializer_list<Word> words, unsigned edition) {
    for (const auto& [text, editions] : words) {
        if (std::find(editions.begin(), editions.end(), edition) != editions.end()) return text;
    }
    return {};
}

std::string nameOf2008(unsigned edition, const char* name) {
    return choose({{" Home", {1, 23}},
                   {" Small Business", {4, 5, 6, 24, 40, 41}},
                   {" Storage", {12, 13, 14, 15, 32, 33, 34, 35}},
                   {" Cluster", {17, 49}},
                   {" Essential Business", {19, 20, 21, 45, 46, 47, 48}}},
                  edition) +
           choose({{" Management", {19, 45, 47}},
                   {" Security", {20}},
                   {" Messaging", {21}},
                   {" Additional", {46, 48}}},
                  edition) +
           name +
           choose({{" Standard Edition", {2, 3, 13, 25, 29, 33}},
                   {" Premium Edition", {6, 23, 38, 39}},
                   {" Datacenter Edition", {7, 8, 26, 28}},
                   {" Enterprise Edition", {9, 10, 11, 15, 27, 30, 35}},
                   {" Express Edition", {12, 32}},
                   {" Workgroup Edition", {14, 34}},
                   {" Web Edition", {16, 18}},
                   {" Foundation", {22}},
                   {" Hyper-V Edition", {31}}},
                  edition) +
           choose({{" Core", {2, 7, 9, 18, 32, 33, 34, 35, 39, 43, 44}},
                   {" IA64", {11}},
                   {" without Hyper-V", {24, 25, 26, 27, 28, 29, 30, 49}}},
                  edition);
}

} // namespace

QDMOSVersion QDMGetOSVersion(const common::OsFacts& facts, bool isPreinstallation) {
    const auto& version = facts.version;
    if (isPreinstallation) return {QDMOSVersion::preinstallation, preinstallationOf(version), 0};
    auto type = version.wProductType;
    auto suites = version.wSuiteMask;
    if (!facts.isExtended) {
        const bool isDomainController = QDMEqualsIgnoringCase(facts.registeredType, L"LanmanNT");
        const bool isServer = isDomainController || QDMEqualsIgnoringCase(facts.registeredType, L"ServerNT");
        type = isServer ? VER_NT_SERVER : VER_NT_WORKSTATION;
        if (isDomainController) suites |= VER_SUITE_ENTERPRISE;
    }
    if (version.dwMajorVersion < 6) {
        const auto [family, edition] = classifyOld(facts, type, suites);
        return {0, family, edition};
    }
    const auto family = familyOf(version.dwMajorVersion, version.dwMinorVersion, type == VER_NT_WORKSTATION);
    return {0, family, editionOf(family, facts.product)};
}

QDMOSVersion QDMGetOSVersion() {
    const auto facts = common::readOsFacts();
    if (!facts) return {};
    common::util::RegKey preinstallation;
    const bool isPreinstallation =
        RegOpenKeyExW(HKEY_LOCAL_MACHINE, L"SYSTEM\\CurrentControlSet\\Control\\MiniNT", 0, KEY_READ,
                      preinstallation.receive()) == ERROR_SUCCESS;
    return QDMGetOSVersion(*facts, isPreinstallation);
}

std::string QDMGetOSName(const QDMOSVersion& version) {
    const auto [environment, family, edition] = version;
    if (environment == QDMOSVersion::preinstallation) {
        return std::string("Windows Preinstallation Environment") +
               (family < std::size(preinstallations) ? preinstallations[family] : "");
    }
    if (environment != 0) return {};
    if (family >= std::size(families)) return "Windows";
    const auto& [name, editions] = families[family];
    if (family == Server2008 || family == Server2008R2) return "Windows" + nameOf2008(edition, name);
    // The names of these servers begin with the edition.
    std::string prefix;
    if (family == Server2003 || family == Server2003R2) {
        prefix =
            choose({{" Small Business", {2}}, {" Storage", {6}}, {" Compute Cluster", {7}}, {" Home", {8}}},
                   edition);
    }
    const char* const suffix = edition < editions.size() ? editions[edition] : nullptr;
    return "Windows" + prefix + name + (suffix ? suffix : "");
}
