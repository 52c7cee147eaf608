#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <ctime>

#include "Command.h"
#include "Table.h"
#include "platform/machine/Supervisor.h"
#include "platform/state/FoldCase.h"
#include "platform/state/MachineFolder.h"
#include "platform/state/Registry.h"
#include "platform/system/Journal.h"
#include "platform/system/ProcessTable.h"
#include "text/Text.h"

namespace {

using namespace platform;

std::string describe(const Service& service) {
    switch (service.status.dwCurrentState) {
        case SERVICE_STOPPED:
            return service.isAutomatic ? "about to restart" : "stopped";
        case SERVICE_START_PENDING:
            return "starting";
        case SERVICE_STOP_PENDING:
            return "stopping";
        case SERVICE_RUNNING:
            return "running";
        default:
            return "paused";
    }
}

const char* describeStart(const Service& service) {
    if (service.isDeleted) return "deleted";
    if (service.start == SERVICE_DISABLED) return "disabled";
    return service.start == SERVICE_AUTO_START ? "automatic" : "by hand";
}

void showServices(const Arguments&) {
    keepServicesSupervised();
    std::vector<std::vector<std::string>> rows{{"SERVICE", "STATE", "START", "PROCESS", "PROGRAM"}};
    for (const auto& service : services()) {
        rows.push_back({text::toUtf8(service.name), describe(service), describeStart(service),
                        service.process ? std::to_string(service.process->id) : "-",
                        text::toUtf8(service.command)});
    }
    printTable(rows);
}

void showJournal(const Arguments&) {
    for (const auto& entry : journalEntries()) {
        const auto seconds = std::chrono::system_clock::to_time_t(entry.time);
        std::tm local{};
        localtime_r(&seconds, &local);
        char time[32];
        std::strftime(time, sizeof(time), "%Y-%m-%d %H:%M:%S", &local);
        std::printf("%s  %s (%u)  %s\n", time, entry.program.c_str(), entry.process, entry.text.c_str());
    }
}

template <typename Number>
std::string readNumber(const database::Blob& data) {
    Number number = 0;
    std::memcpy(&number, data.data(), std::min(sizeof(number), data.size()));
    char text[48];
    std::snprintf(text, sizeof(text), "%llu (0x%llx)", static_cast<unsigned long long>(number),
                  static_cast<unsigned long long>(number));
    return text;
}

std::string describe(const registry::Value& value) {
    if (value.type == REG_DWORD) return readNumber<DWORD>(value.data);
    if (value.type == REG_QWORD) return readNumber<DWORD64>(value.data);
    if (registry::isText(value.type)) {
        // Removes the final zeros. Zeros between the texts of a list become commas.
        std::string text(value.data.begin(), value.data.end());
        text.erase(text.find_last_not_of('\0') + 1);
        std::string quoted = "\"";
        for (const char c : text) quoted += c == '\0' ? "\", \"" : std::string(1, c);
        return quoted + "\"";
    }
    std::string bytes;
    for (const auto byte : value.data) {
        char digits[4];
        std::snprintf(digits, sizeof(digits), "%02x ", byte);
        bytes += digits;
    }
    return bytes;
}

void showKey(registry::KeyId key, const std::string& path) {
    const auto values = registry::values(key);
    const auto subkeys = registry::subkeys(key);
    // A key without values is visible in the paths of its subkeys.
    if (!values.empty() || subkeys.empty()) std::puts(path.c_str());
    for (const auto& value : values) {
        std::printf("    %s = %s\n", value.name.empty() ? "(default)" : text::toUtf8(value.name).c_str(),
                    describe(value).c_str());
    }
    for (const auto& name : subkeys) {
        if (const auto subkey = registry::findKey(key, name))
            showKey(*subkey, path + "\\" + text::toUtf8(name));
    }
}

struct Root {
    const wchar_t* name;
    const wchar_t* shortName;
    registry::KeyId key;
};

std::vector<Root> roots() {
    const auto classes = registry::createKey(registry::localMachine, L"SOFTWARE\\Classes")->id;
    return {{L"HKEY_LOCAL_MACHINE", L"HKLM", registry::localMachine},
            {L"HKEY_USERS", L"HKU", registry::users},
            {L"HKEY_CURRENT_USER", L"HKCU", registry::userKey(processIdentity().sid)},
            {L"HKEY_CLASSES_ROOT", L"HKCR", classes}};
}

struct Place {
    Root root;
    std::wstring path;
};

// Also accepts slashes, since backslashes need quotes in a shell.
Place findPlace(const std::string& text) {
    auto path = text::toWide(text);
    if (path.find(L'\\') == path.npos) std::replace(path.begin(), path.end(), L'/', L'\\');
    const auto end = std::min(path.find(L'\\'), path.size());
    const auto first = foldCase(path.substr(0, end));
    for (const auto& root : roots()) {
        if (first == root.name || first == root.shortName) return {root, path.substr(end)};
    }
    throw Refusal("there is no key " + text);
}

void writeRegistry(const Arguments& arguments) {
    const auto place = findPlace(arguments[0]);
    registry::setText(registry::createKey(place.root.key, place.path)->id, text::toWide(arguments[1]),
                      text::toWide(arguments[2]));
}

void showRegistry(const Arguments& arguments) {
    if (arguments.empty()) {
        showKey(registry::localMachine, "HKEY_LOCAL_MACHINE");
        showKey(registry::users, "HKEY_USERS");
        return;
    }
    const auto place = findPlace(arguments[0]);
    const auto key = registry::findKey(place.root.key, place.path);
    if (!key) throw Refusal("there is no key " + arguments[0]);
    showKey(*key, text::toUtf8(place.root.name + place.path));
}

void takePicture(const Arguments& arguments) {
    const auto file =
        arguments.empty() ? machineFolder() / "picture.png" : std::filesystem::path(arguments[0]);
    const auto program = ownExecutable().parent_path() / "screen";
    execl(program.c_str(), "screen", "--picture", file.c_str(), nullptr);
    throw Refusal("there is no " + program.string());
}

} // namespace

const std::vector<Command> lookCommands = {
    {"services", "", "the services, and how they are", showServices},
    {"registry", "[KEY]", "a key with all below it, such as HKLM/SOFTWARE", showRegistry},
    {"write", "KEY NAME TEXT", "set a text of a key, which is made if need be", writeRegistry},
    {"picture", "[FILE]", "what the screen shows, as a PNG file", takePicture},
    {"journal", "", "what was only simulated, such as a restart", showJournal},
};
