#include <openssl/evp.h>
#include <sys/stat.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <fstream>
#include <map>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>

#include "msi.h"
#include "platform/state/Registry.h"
#include "platform/state/Settings.h"
#include "text/Base64.h"
#include "text/Text.h"
#include "winerror.h"

namespace {

using namespace platform;

constexpr char packageList[] = "/var/lib/dpkg/status";
constexpr auto uninstallKey = L"Software\\Microsoft\\Windows\\CurrentVersion\\Uninstall";

struct Program {
    std::wstring code;
    // By their names in the installer.
    std::map<std::wstring, std::wstring> properties;
    DWORD kilobytes;
};

// Makes a product code that is the same on every computer, as a real product has it.
std::wstring codeOf(const std::string& name) {
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned int length = 0;
    EVP_Digest(name.data(), name.size(), digest, &length, EVP_md5(), nullptr);
    auto digits = common::util::toHex(digest, 16);
    std::transform(digits.begin(), digits.end(), digits.begin(),
                   [](unsigned char c) { return static_cast<char>(std::toupper(c)); });
    return text::toWide('{' + digits.substr(0, 8) + '-' + digits.substr(8, 4) + '-' + digits.substr(12, 4) +
                        '-' + digits.substr(16, 4) + '-' + digits.substr(20) + '}');
}

std::vector<Program> readPrograms() {
    std::vector<Program> programs;
    std::ifstream file(packageList);
    std::map<std::string, std::string> fields;
    const auto finish = [&] {
        if (fields["Status"] == "install ok installed" || fields["Status"] == "hold ok installed") {
            const auto& name = fields["Package"];
            programs.push_back(
                {codeOf(name + ':' + fields["Architecture"]),
                 {{L"InstalledProductName", text::toWide(name)},
                  {L"Publisher", text::toWide(fields["Maintainer"])},
                  {L"VersionString", text::toWide(fields["Version"])},
                  // Packages share their folders.
                  {L"InstallLocation", L"/"}},
                 static_cast<DWORD>(std::strtoul(fields["Installed-Size"].c_str(), nullptr, 10))});
        }
        fields.clear();
    };
    static constexpr std::string_view wanted[] = {"Package",        "Status",  "Maintainer",
                                                  "Installed-Size", "Version", "Architecture"};
    for (std::string line; std::getline(file, line);) {
        if (line.empty()) {
            finish();
            continue;
        }
        const auto colon = line.find(": ");
        const auto name = std::string_view(line).substr(0, colon);
        if (colon != std::string::npos &&
            std::find(std::begin(wanted), std::end(wanted), name) != std::end(wanted))
            fields.emplace(name, line.substr(colon + 2));
    }
    finish();
    std::sort(programs.begin(), programs.end(), [](const Program& one, const Program& other) {
        return one.properties.at(L"InstalledProductName") < other.properties.at(L"InstalledProductName");
    });
    return programs;
}

// The list of programs from the last count.
class Programs {
public:
    // Returns false when the registry can't be written.
    bool update() {
        struct stat status {};
        stat(packageList, &status);
        const auto changed =
            std::to_string(status.st_mtim.tv_sec) + '.' + std::to_string(status.st_mtim.tv_nsec);
        if (changed != _changed) {
            _all = readPrograms();
            _places.clear();
            for (std::size_t i = 0; i < _all.size(); ++i) _places.emplace(_all[i].code, i);
            _changed = changed;
        }
        return database::errorCodeOf([&]() -> DWORD {
                   if (setting(registered) != changed) registerSizes();
                   return ERROR_SUCCESS;
               }) == ERROR_SUCCESS;
    }
    const Program* at(std::size_t index) const { return index < _all.size() ? &_all[index] : nullptr; }
    const Program* find(const std::wstring& code) const {
        const auto place = _places.find(code);
        return place == _places.end() ? nullptr : &_all[place->second];
    }

    std::mutex mutex;

private:
    // The state of the package list for which the registry has the sizes.
    static constexpr char registered[] = "programs";

    // Writes a few entries at a time, since other processes wait for the registry. They are sorted in the
    // registry's order.
    void registerSizes() const {
        constexpr int few = 50;
        for (auto place = _places.begin(); place != _places.end();) {
            {
                database::Transaction transaction;
                const auto parent = registry::createKey(registry::localMachine, uninstallKey)->id;
                for (int i = 0; i < few && place != _places.end(); ++i, ++place) {
                    const auto& size = _all[place->second].kilobytes;
                    const auto data = reinterpret_cast<const std::uint8_t*>(&size);
                    registry::setValue(registry::createKey(parent, place->first)->id,
                                       {L"EstimatedSize", REG_DWORD, {data, data + sizeof(size)}});
                }
                transaction.commit();
            }
            // Give waiting processes time to get the lock.
            std::this_thread::sleep_for(std::chrono::microseconds(200));
        }
        database::run("INSERT OR REPLACE INTO setting (name, value) VALUES (?, ?)", registered, _changed);
    }

    std::vector<Program> _all;
    std::map<std::wstring, std::size_t> _places;
    std::string _changed;
};

Programs& programs() {
    static Programs programs;
    return programs;
}

} // namespace

UINT MsiEnumProductsExW(LPCWSTR, LPCWSTR, DWORD, DWORD index, LPWSTR code, MSIINSTALLCONTEXT* found, LPWSTR,
                        DWORD* sidLength) {
    const std::lock_guard lock(programs().mutex);
    if (index == 0 && !programs().update()) return ERROR_FUNCTION_FAILED;
    const auto* const program = programs().at(index);
    if (!program) return ERROR_NO_MORE_ITEMS;
    code[program->code.copy(code, productCodeLength)] = L'\0';
    if (found) *found = MSIINSTALLCONTEXT_MACHINE;
    if (sidLength) *sidLength = 0;
    return ERROR_SUCCESS;
}

UINT MsiGetProductInfoExW(LPCWSTR code, LPCWSTR, MSIINSTALLCONTEXT, LPCWSTR property, LPWSTR value,
                          DWORD* length) {
    const std::lock_guard lock(programs().mutex);
    const auto* const program = programs().find(code);
    if (!program) return ERROR_UNKNOWN_PRODUCT;
    const auto text = program->properties.find(property);
    if (text == program->properties.end()) return ERROR_UNKNOWN_PROPERTY;
    const auto room = std::exchange(*length, static_cast<DWORD>(text->second.size()));
    if (!value) return ERROR_SUCCESS;
    if (room <= text->second.size()) return ERROR_MORE_DATA;
    value[text->second.copy(value, text->second.size())] = L'\0';
    return ERROR_SUCCESS;
}
