#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "windef.h"

namespace platform {

// What a person can choose about the machine with `machine set`.
struct Setting {
    const char* name;
    const char* initial;
    const char* help;
    bool (*accepts)(std::string_view value);
};

const std::vector<Setting>& settings();

std::string setting(std::string_view name);
// False for an unknown name or a value that the setting does not accept.
bool setSetting(std::string_view name, std::string_view value);

// What the user answers when a program asks to run as administrator: ERROR_SUCCESS, ERROR_CANCELLED when
// declined, or another error. Nothing when they are to be asked.
std::optional<DWORD> consentAnswer();

// The system, as the machine's settings have it.
struct SystemVersion {
    DWORD major = 0;
    DWORD minor = 0;
    DWORD build = 0;
    std::wstring servicePack;
    bool isServerR2 = false;
};
SystemVersion systemVersion();
// A number among the settings.
DWORD settingNumber(std::string_view name);

std::wstring computerName();
// The hardware's own identifier, as the firmware tells it.
std::wstring productUuid();

} // namespace platform
