#include "platform/system/Wmi.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cwchar>
#include <filesystem>
#include <fstream>
#include <map>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "platform/state/Database.h"
#include "platform/state/Settings.h"
#include "platform/system/HostProcesses.h"
#include "platform/system/ProcessTable.h"
#include "text/Text.h"
#include "wbemcli.h"

namespace platform {
namespace {

using Value = std::variant<std::nullptr_t, std::wstring, DWORD>;
using Properties = std::map<std::wstring, Value>;

std::vector<Properties> describeProduct() {
    return {{{L"UUID", productUuid()}}};
}

// Only an administrator of the host can read this.
std::vector<Properties> describeBios() {
    std::ifstream file("/sys/class/dmi/id/product_serial");
    std::string number;
    std::getline(file, number);
    return {{{L"SerialNumber", text::toWide(number)}}};
}

// The graphics cards of the host, by their drivers. There may be none.
std::vector<Properties> describeVideoControllers() {
    std::vector<Properties> controllers;
    std::error_code error;
    for (const auto& device : std::filesystem::directory_iterator("/sys/bus/pci/devices", error)) {
        std::string type, version;
        std::ifstream(device.path() / "class") >> type;
        if (type.rfind("0x03", 0) != 0) continue;
        const auto driver = std::filesystem::read_symlink(device.path() / "driver", error).filename();
        std::ifstream("/sys/module" / driver / "version") >> version;
        controllers.push_back({{L"Name", driver.empty() ? L"Graphics card" : driver.wstring()},
                               {L"DriverVersion", version.empty() ? Value(nullptr) : text::toWide(version)}});
    }
    if (controllers.empty()) controllers.push_back({{L"Name", L"X server"}, {L"DriverVersion", nullptr}});
    return controllers;
}

Value programOf(DWORD process) {
    const auto path = hostExecutable(process);
    return path.empty() ? Value(nullptr) : text::toWide(path.native());
}

struct Possessions {
    // The memory that only this process uses, with the part that is swapped out. The reserved memory can be
    // larger than any computer's.
    std::uint64_t bytes = 0;
    DWORD threads = 0;
    DWORD files = 0;
};

Possessions possessionsOf(DWORD process) {
    const auto folder = "/proc/" + std::to_string(process);
    std::ifstream file(folder + "/status");
    Possessions its;
    for (std::string line; std::getline(file, line);) {
        const auto number = std::strtoull(line.c_str() + line.find(':') + 1, nullptr, 10);
        if (line.rfind("RssAnon:", 0) == 0 || line.rfind("VmSwap:", 0) == 0) its.bytes += number * 1024;
        if (line.rfind("Threads:", 0) == 0) its.threads = static_cast<DWORD>(number);
    }
    std::error_code unknown;
    const std::filesystem::directory_iterator files(folder + "/fd", unknown);
    its.files = static_cast<DWORD>(std::distance(begin(files), end(files)));
    return its;
}

// The processes of the host. The client can only read this list.
std::vector<Properties> describeProcesses() {
    std::vector<Properties> processes;
    for (const auto& process : hostProcesses()) {
        const auto its = possessionsOf(process.id);
        processes.push_back({{L"ProcessId", process.id},
                             {L"Name", text::toWide(process.name)},
                             {L"ExecutablePath", programOf(process.id)},
                             {L"WorkingSetSize", std::to_wstring(process.workingSet)},
                             {L"PrivatePageCount", std::to_wstring(its.bytes)},
                             {L"ThreadCount", its.threads},
                             {L"HandleCount", its.files}});
    }
    return processes;
}

struct Class {
    std::wstring_view name;
    std::vector<Properties> (*describe)();
};
constexpr Class classes[] = {{L"Win32_ComputerSystemProduct", describeProduct},
                             {L"Win32_BIOS", describeBios},
                             {L"Win32_Process", describeProcesses},
                             {L"Win32_VideoController", describeVideoControllers}};

struct Object final : IWbemClassObject {
    explicit Object(Properties properties) : properties(std::move(properties)) {}

    HRESULT Get(LPCWSTR name, LONG, VARIANT* value, void*, void*) override {
        const auto property = properties.find(name);
        if (property == properties.end()) return WBEM_E_NOT_FOUND;
        value->vt = VT_NULL;
        if (const auto* const text = std::get_if<std::wstring>(&property->second)) {
            value->vt = VT_BSTR;
            value->bstrVal = wcsdup(text->c_str());
        } else if (const auto* const number = std::get_if<DWORD>(&property->second)) {
            value->vt = VT_I4;
            value->lVal = static_cast<LONG>(*number);
        }
        return S_OK;
    }

    const Properties properties;
};

struct Result final : IEnumWbemClassObject {
    HRESULT Next(LONG, ULONG, IWbemClassObject** object, ULONG* returned) override {
        *returned = next < objects.size() ? 1 : 0;
        *object = *returned ? new Object(std::move(objects[next++])) : nullptr;
        return S_OK;
    }

    std::vector<Properties> objects;
    std::size_t next = 0;
};

struct Services final : IWbemServices {
    HRESULT ExecQuery(BSTR, BSTR query, LONG, void*, IEnumWbemClassObject** result) override {
        constexpr std::wstring_view start = L"SELECT * FROM ";
        std::wstring_view name = query;
        if (name.substr(0, start.size()) == start) name.remove_prefix(start.size());
        const auto* const found = std::find_if(std::begin(classes), std::end(classes),
                                               [&](const auto& known) { return name == known.name; });
        if (found == std::end(classes)) return WBEM_E_INVALID_CLASS;
        auto answer = std::make_unique<Result>();
        const auto error = database::errorCodeOf([&] {
            answer->objects = found->describe();
            return ERROR_SUCCESS;
        });
        if (error == ERROR_SUCCESS) *result = answer.release();
        return HRESULT_FROM_WIN32(error);
    }
};

struct Locator final : IWbemLocator {
    HRESULT ConnectServer(BSTR, BSTR, BSTR, BSTR, LONG, BSTR, void*, IWbemServices** services) override {
        *services = new Services;
        return S_OK;
    }
};

} // namespace

IWbemLocator* makeWmiLocator() {
    return new Locator;
}

} // namespace platform

HRESULT VariantClear(VARIANT* value) {
    if (value->vt == VT_BSTR) std::free(value->bstrVal);
    value->vt = VT_NULL;
    return S_OK;
}
