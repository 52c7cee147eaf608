#include "platform/state/NewMachine.h"

#include <pwd.h>
#include <unistd.h>

#include <cctype>
#include <cstring>
#include <cwchar>
#include <filesystem>
#include <fstream>
#include <map>
#include <string>
#include <string_view>

#include "platform/state/Accounts.h"
#include "platform/state/Database.h"
#include "platform/state/FoldCase.h"
#include "platform/state/Registry.h"
#include "platform/state/Sessions.h"
#include "text/Random.h"
#include "text/Text.h"

namespace platform {
namespace {

// The host's name, cut to 15 letters, digits and dashes.
std::string newComputerName() {
    char host[256] = {};
    gethostname(host, sizeof(host) - 1);
    std::string name;
    for (const char c : std::string(host, std::strcspn(host, "."))) {
        if (std::isalnum(static_cast<unsigned char>(c)) || c == '-') {
            name += static_cast<char>(std::toupper(static_cast<unsigned char>(c)));
        }
    }
    name.resize(std::min<std::size_t>(name.size(), 15));
    return name.empty() ? "COMPUTER" : name;
}

std::string newUserName() {
    const passwd* user = getpwuid(geteuid());
    return user && *user->pw_name ? user->pw_name : "user";
}

std::string newSid() {
    std::string sid = "S-1-5-21";
    for (int part = 0; part < 3; ++part) {
        DWORD number = 0;
        conversion::GenerateRandomBytes(&number, sizeof(number));
        sid += '-' + std::to_string(number);
    }
    return sid;
}

// In capital letters, as real hardware does.
std::wstring newUuid() {
    return foldCase(text::toWide(common::util::generateUuid()));
}

// Reads a fact about the host's hardware. A virtual host may have none.
std::wstring hostFact(const char* path, std::string_view label, const wchar_t* otherwise) {
    std::ifstream file(path);
    std::string line;
    while (std::getline(file, line)) {
        if (line.compare(0, label.size(), label) != 0) continue;
        line.erase(0, line.find_first_not_of(" \t:", label.size()));
        if (!line.empty()) return text::toWide(line);
    }
    return otherwise;
}

// The web browsers of the host, by their names.
std::map<std::wstring, std::wstring> installedBrowsers() {
    std::map<std::wstring, std::wstring> browsers;
    std::error_code ignored;
    for (const auto& entry : std::filesystem::directory_iterator("/usr/share/applications", ignored)) {
        std::ifstream file(entry.path());
        std::string name, command;
        bool isBrowser = false;
        for (std::string line; std::getline(file, line);) {
            // The first group of the file describes the program.
            if (!name.empty() && line[0] == '[') break;
            if (line.rfind("Name=", 0) == 0) name = line.substr(5);
            if (line.rfind("Exec=", 0) == 0) command = line.substr(5, line.find(" %") - 5);
            if (line.rfind("Categories=", 0) == 0) isBrowser = line.find("WebBrowser;") != std::string::npos;
        }
        if (isBrowser && !command.empty()) browsers.emplace(text::toWide(name), text::toWide(command));
    }
    return browsers;
}

void registerBrowsers() {
    const std::wstring clients = L"SOFTWARE\\Clients\\StartMenuInternet";
    const auto key = registry::createKey(registry::localMachine, clients)->id;
    const auto browsers = installedBrowsers();
    for (const auto& [name, command] : browsers) {
        const auto open = registry::createKey(key, name + L"\\shell\\open\\command")->id;
        registry::setText(open, L"", L'"' + command + L'"');
    }
    if (!browsers.empty()) registry::setText(key, L"", browsers.begin()->first);
}

DWORD processorMegahertz() {
    return static_cast<DWORD>(std::wcstod(hostFact("/proc/cpuinfo", "cpu MHz", L"0").c_str(), nullptr));
}

void put(const char* setting, const std::string& value) {
    database::run("INSERT INTO setting (name, value) VALUES (?, ?)", setting, value);
}

struct RegistryText {
    const wchar_t* key;
    const wchar_t* name;
    std::wstring text;
};

// Layouts that have a number in Windows and can be used on the screen.
constexpr std::pair<const wchar_t*, const wchar_t*> keyboardLayouts[] = {
    {L"00000409", L"US"},     {L"00000407", L"German"},   {L"00000419", L"Russian"},
    {L"0000040c", L"French"}, {L"0000040a", L"Spanish"},  {L"00000410", L"Italian"},
    {L"00000415", L"Polish"}, {L"0000040e", L"Hungarian"}};

} // namespace

void setUpNewMachine() {
    put("computer-name", newComputerName());
    put("computer-sid", newSid());
    put("product-uuid", text::toUtf8(newUuid()));
    const auto user = putAccount(text::toWide(newUserName()), true);
    put("user", text::toUtf8(user.name));
    resetSessions();

    constexpr auto systemInformation = L"SYSTEM\\CurrentControlSet\\Control\\SystemInformation";
    const RegistryText texts[] = {
        {L"HARDWARE\\DESCRIPTION\\System\\CentralProcessor\\0", L"ProcessorNameString",
         hostFact("/proc/cpuinfo", "model name", L"Processor")},
        {systemInformation, L"BIOSVersion", hostFact("/sys/class/dmi/id/bios_version", "", L"")},
        {systemInformation, L"SystemManufacturer",
         hostFact("/sys/class/dmi/id/sys_vendor", "", L"Simulated")},
        {systemInformation, L"SystemProductName", hostFact("/sys/class/dmi/id/product_name", "", L"Machine")},
        {L"SOFTWARE\\Microsoft\\Cryptography", L"MachineGuid", newUuid()},
        {L"SYSTEM\\CurrentControlSet\\Control\\ProductOptions", L"ProductType", L"WINNT"},
    };
    for (const auto& [key, name, text] : texts) {
        registry::setText(registry::createKey(registry::localMachine, key)->id, name, text);
    }
    const auto layouts =
        registry::createKey(registry::localMachine, L"SYSTEM\\CurrentControlSet\\Control\\Keyboard Layouts");
    for (const auto& [number, name] : keyboardLayouts) {
        registry::setText(registry::createKey(layouts->id, number)->id, L"Layout Text", name);
    }
    const auto megahertz = processorMegahertz();
    const auto data = reinterpret_cast<const std::uint8_t*>(&megahertz);
    registry::setValue(
        *registry::findKey(registry::localMachine, L"HARDWARE\\DESCRIPTION\\System\\CentralProcessor\\0"),
        {L"~MHz", REG_DWORD, {data, data + sizeof(megahertz)}});
    registerBrowsers();
    // The client sets policies in this key, but never creates it.
    registry::createKey(registry::localMachine,
                        L"SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Policies\\System");
}

} // namespace platform
