#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "windef.h"

namespace platform {

// A setting of the machine, which `machine set` changes.
struct Setting {
    const char* name;
    const char* initial;
    const char* help;
    bool (*accepts)(std::string_view value);
};

const std::vector<Setting>& settings();

std::string setting(std::string_view name);
// Returns false for an unknown name or an invalid value.
bool setSetting(std::string_view name, std::string_view value);

// The automatic answer when a program asks to run as administrator: ERROR_SUCCESS, ERROR_CANCELLED to
// decline, or another error. Nothing when the prompt must be shown.
std::optional<DWORD> consentAnswer();

// The version of Windows in the machine's settings.
struct SystemVersion {
    DWORD major = 0;
    DWORD minor = 0;
    DWORD build = 0;
    std::wstring servicePack;
    bool isServerR2 = false;
};
SystemVersion systemVersion();
// The value of a numeric setting.
DWORD settingNumber(std::string_view name);

std::wstring computerName();
// The identifier of the hardware, as the firmware reports it.
std::wstring productUuid();

} // namespace platform
