#include "platform/state/NewMachine.h"

#include <pwd.h>
#include <unistd.h>

#include <cctype>
#include <cstring>
#include <fstream>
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

// The host's name, as far as it makes one here: 15 letters, digits and dashes.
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

// In capitals, as hardware tells its own.
std::wstring newUuid() {
    return foldCase(text::toWide(common::util::generateUuid()));
}

// What the host tells of its hardware; a virtual one may say nothing.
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

void put(const char* setting, const std::string& value) {
    database::run("INSERT INTO setting (name, value) VALUES (?, ?)", setting, value);
}

struct RegistryText {
    const wchar_t* key;
    const wchar_t* name;
    std::wstring text;
};

// Those that the screen's keyboard has a number for.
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
    // Policies are set in it, never the key itself.
    registry::createKey(registry::localMachine,
                        L"SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Policies\\System");
}

} // namespace platform
