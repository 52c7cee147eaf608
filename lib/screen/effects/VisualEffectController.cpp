#include "screen/effects/VisualEffectController.h"

#include "common/RegKey.h"
#include "dwmapi.h"
#include "screen/display/Utility.h"
#include "screen/runtime/Results.h"
#include "system/ConsoleUser.h"
#include "text/Text.h"
#include "windows.h"

namespace {

using common::util::AsConsoleUser;
using common::util::RegKey;

using Value = std::wstring;
// Stands for a value that does not exist.
constexpr auto noValue = L"none";

// One property that belongs to an effect.
struct Property {
    DWORD effect;
    const wchar_t* record;
    Value (*read)(const Property& property);
    bool (*write)(const Property& property, const Value& value);
    const wchar_t* off;

    // A system parameter, or a value in the user's registry.
    UINT readAction = 0;
    UINT writeAction = 0;
    const wchar_t* key = nullptr;
    const wchar_t* name = nullptr;
};

DWORD toNumber(const Value& value) {
    return static_cast<DWORD>(std::wcstoul(value.c_str(), nullptr, 10));
}

Value readWallpaper(const Property&) {
    wchar_t path[1024]{};
    const bool isRead = SystemParametersInfoW(SPI_GETDESKWALLPAPER, std::size(path), path, 0);
    return isRead ? path : L"";
}

bool writeWallpaper(const Property&, const Value& value) {
    auto path = value;
    return SystemParametersInfoW(SPI_SETDESKWALLPAPER, 0, path.data(), SPIF_SENDCHANGE);
}

// A property that can't be read is not changed.
Value readParameter(const Property& property) {
    DWORD value = 0;
    return SystemParametersInfoW(property.readAction, 0, &value, 0) ? std::to_wstring(value) : L"0";
}

// Some parameters are passed as a number, others by pointer.
bool writeParameter(const Property& property, const Value& value) {
    const auto number = toNumber(value);
    return SystemParametersInfoW(property.writeAction, number, reinterpret_cast<void*>(ULONG_PTR{number}),
                                 SPIF_SENDCHANGE);
}

Value readAnimation(const Property&) {
    ANIMATIONINFO animation{sizeof animation, 0};
    SystemParametersInfoW(SPI_GETANIMATION, sizeof animation, &animation, 0);
    return std::to_wstring(animation.iMinAnimate);
}

bool writeAnimation(const Property&, const Value& value) {
    ANIMATIONINFO animation{sizeof animation, static_cast<int>(toNumber(value))};
    return SystemParametersInfoW(SPI_SETANIMATION, sizeof animation, &animation, SPIF_SENDCHANGE);
}

Value readRegistry(const Property& property) {
    RegKey user, key;
    DWORD value = 0, size = sizeof value, type = REG_NONE;
    if (RegOpenCurrentUser(KEY_READ, user.receive()) != ERROR_SUCCESS ||
        RegOpenKeyExW(user.get(), property.key, 0, KEY_READ, key.receive()) != ERROR_SUCCESS ||
        RegQueryValueExW(key.get(), property.name, nullptr, &type, reinterpret_cast<BYTE*>(&value), &size) !=
            ERROR_SUCCESS) {
        return noValue;
    }
    return type == REG_DWORD ? std::to_wstring(value) : property.off;
}

bool writeRegistry(const Property& property, const Value& value) {
    RegKey user, key;
    if (RegOpenCurrentUser(KEY_WRITE, user.receive()) != ERROR_SUCCESS ||
        RegCreateKeyExW(user.get(), property.key, 0, nullptr, REG_OPTION_NON_VOLATILE, KEY_WRITE, nullptr,
                        key.receive(), nullptr) != ERROR_SUCCESS) {
        return false;
    }
    if (value == noValue) return RegDeleteValueW(key.get(), property.name) == ERROR_SUCCESS;
    const auto number = toNumber(value);
    return RegSetValueExW(key.get(), property.name, 0, REG_DWORD, reinterpret_cast<const BYTE*>(&number),
                          sizeof number) == ERROR_SUCCESS;
}

Value readComposition(const Property&) {
    return CQDMUtility::IsDwmCompositionEnabled() ? L"1" : L"0";
}

bool writeComposition(const Property&, const Value& value) {
    return !FAILED(DwmEnableComposition(toNumber(value)));
}

constexpr Property inRegistry(DWORD effect, const wchar_t* record, const wchar_t* key, const wchar_t* name,
                              const wchar_t* off = L"0") {
    return {effect, record, readRegistry, writeRegistry, off, 0, 0, key, name};
}
constexpr Property setting(const wchar_t* record, UINT readAction, UINT writeAction) {
    return {QDMDesktopSettings, record, readParameter, writeParameter, L"0", readAction, writeAction};
}

constexpr auto dwmKey = L"Software\\Microsoft\\Windows\\DWM";

// In the order in which they are switched off. There is no row for web content, which this system does not
// have on the desktop.
constexpr Property properties[] = {
    {QDMWallpaper, L"Wallpaper", readWallpaper, writeWallpaper, L""},
    inRegistry(QDMDesktopSettings, L"SS", L"Control Panel\\Desktop", L"SmoothScroll"),
    inRegistry(QDMDesktopSettings, L"IESS", L"Software\\Microsoft\\Internet Explorer\\Main", L"SmoothScroll"),
    setting(L"UiEffects\\TooltipFade", 0x1018, 0x1019),
    setting(L"UiEffects\\TooltipAnimation", 0x1016, 0x1017),
    setting(L"UiEffects\\MenuFade", 0x1012, 0x1013),
    setting(L"UiEffects\\MenuAnimation", 0x1002, 0x1003),
    setting(L"UiEffects\\ListBoxSmoothScrolling", 0x1006, 0x1007),
    setting(L"UiEffects\\GradientCaptions", 0x1008, 0x1009),
    setting(L"UiEffects\\ComboBoxAnimation", 0x1004, 0x1005),
    setting(L"UiEffects\\FontSmoothing", 74, 75),
    setting(L"UiEffects\\ScreenSaver", 16, 17),
    setting(L"UiEffects\\BlockInputResets", 0x1026, 0x1027),
    setting(L"UiEffects\\DragFullWindows", 38, 37),
    setting(L"UiEffects\\CursorShadow", 0x101A, 0x101B),
    setting(L"UiEffects\\SelectionFade", 0x1014, 0x1015),
    setting(L"UiEffects\\DropShadow", 0x1024, 0x1025),
    {QDMWindowAnimation, L"UiEffects\\Animation", readAnimation, writeAnimation, L"0"},
    inRegistry(QDMDesktopComposition, L"CompositionUI", dwmKey, L"SuppressDisableCompositionUI", L"1"),
    {QDMDesktopComposition, L"Composition", readComposition, writeComposition, L"0"},
    inRegistry(QDMPeekPreviews, L"AeroPeek", dwmKey, L"EnableAeroPeek"),
    inRegistry(QDMTransparency, L"Transparency",
               L"Software\\Microsoft\\Windows\\CurrentVersion\\Themes\\Personalize", L"EnableTransparency"),
};

} // namespace

CQDMVisualEffectController::CQDMVisualEffectController()
    : TQDMLogFacilityW("VisualEffectController"),
      _mark(CreateMutexW(nullptr, FALSE, L"Global\\Veyradesk_TemporaryChanges")),
      _decides(GetLastError() != ERROR_ALREADY_EXISTS),
      _records(L"SOFTWARE\\Veyradesk Remote Support\\Gui\\TemporaryChanges") {
    if (!_decides) _mark.reset();
    // Restore first. Otherwise the effects that are off now would be taken for the user's choice.
    Undo(QDMAllVisualEffects);
}

CQDMVisualEffectController::~CQDMVisualEffectController() {
    Undo(QDMAllVisualEffects);
}

DWORD CQDMVisualEffectController::Apply(DWORD effects) const {
    const AsConsoleUser user;
    for (const auto& property : properties) {
        const auto record = _records.Get(property.record);
        if (!_decides || !(effects & property.effect)) continue;
        const auto value = property.read(property);
        // An effect that is on again was switched on by the user. Write the record first: this process may be
        // killed at any time.
        if (value == property.off || !record.SetString(value)) continue;
        if (!property.write(property, property.off)) record.Remove();
    }
    return effects & QDMAllVisualEffects;
}

DWORD CQDMVisualEffectController::Undo(DWORD effects) const {
    const AsConsoleUser user;
    if (!_decides || !_records.Exists()) return effects & QDMAllVisualEffects;
    Log(QDMLogLevel::Debug, "Undo all visual effects related actions.");
    bool isAll = true;
    for (const auto& property : properties) {
        const auto record = _records.Get(property.record);
        if (!record.Exists()) continue;
        if (!(effects & property.effect)) {
            isAll = false;
            continue;
        }
        // A record without a text comes from a process that was killed before it changed the effect. An
        // effect that is on was switched on by the user meanwhile.
        const auto value = record.GetString();
        if (!value || property.read(property) != property.off || property.write(property, *value)) {
            record.Remove();
            continue;
        }
        isAll = false;
        Log(QDMLogLevel::Error, "Error occurred during setting %s back. (%s) Error message: %s",
            text::toUtf8(property.record).c_str(), text::toUtf8(*value).c_str(),
            QDMGetLastErrorText().c_str());
    }
    if (isAll) _records.Remove();
    return effects & QDMAllVisualEffects;
}
