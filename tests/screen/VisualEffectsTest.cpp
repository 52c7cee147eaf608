#include <unistd.h>

#include <catch2/catch.hpp>
#include <csignal>
#include <fstream>

#include "common/RegKey.h"
#include "platform/state/Settings.h"
#include "screen/effects/VisualEffectController.h"
#include "support/ForkedProcess.h"
#include "support/MachineScreen.h"
#include "support/ScreenSession.h"
#include "support/TestMachine.h"
#include "windows.h"

namespace {

constexpr struct {
    const wchar_t* key;
    const wchar_t* name;
} values[] = {
    {L"Control Panel\\Desktop", L"SmoothScroll"},
    {L"Software\\Microsoft\\Internet Explorer\\Main", L"SmoothScroll"},
    {L"Software\\Microsoft\\Windows\\DWM", L"EnableAeroPeek"},
    {L"Software\\Microsoft\\Windows\\DWM", L"SuppressDisableCompositionUI"},
    {L"Software\\Microsoft\\Windows\\CurrentVersion\\Themes\\Personalize", L"EnableTransparency"},
};

void set(const wchar_t* key, const wchar_t* name, DWORD value) {
    common::util::RegKey opened;
    RegCreateKeyExW(HKEY_CURRENT_USER, key, 0, nullptr, 0, KEY_ALL_ACCESS, nullptr, opened.receive(),
                    nullptr);
    RegSetValueExW(opened.get(), name, 0, REG_DWORD, reinterpret_cast<const BYTE*>(&value), sizeof value);
}

// The settings of the user's desktop, as other programs see them.
std::string desktop() {
    std::string all = platform::setting("wallpaper") + "|" + platform::setting("composition") + "|" +
                      outputOf("xset q | grep -A2 'Screen Saver'");
    for (const UINT action :
         {0x1018, 0x1016, 0x1012, 0x1002, 0x1006, 0x1008, 0x1004, 74, 0x1026, 38, 0x101A, 0x1014, 0x1024}) {
        DWORD value = 7;
        CHECK(SystemParametersInfoW(action, 0, &value, 0));
        all += std::to_string(value);
    }
    ANIMATIONINFO animation{sizeof animation, 7};
    CHECK(SystemParametersInfoW(SPI_GETANIMATION, sizeof animation, &animation, 0));
    all += std::to_string(animation.iMinAnimate) + "|";
    for (const auto& [key, name] : values) {
        common::util::RegKey opened;
        DWORD value = 7, size = sizeof value;
        RegOpenKeyExW(HKEY_CURRENT_USER, key, 0, KEY_READ, opened.receive());
        const auto error =
            RegQueryValueExW(opened.get(), name, nullptr, nullptr, reinterpret_cast<BYTE*>(&value), &size);
        all += error == ERROR_SUCCESS ? std::to_string(value) : "-";
    }
    return all;
}

} // namespace

TEST_CASE("Visual effects come back as they were, even those of a killed process") {
    const TestMachine machine;
    const MachineScreen screen;
    const auto picture = (machine.folder() / "beach.png").string();
    std::ofstream{picture};
    REQUIRE(platform::setSetting("wallpaper", picture));
    runOnHost("xset s 432 60");
    // One effect is off, one is on, and the user has never set the others.
    CHECK(SystemParametersInfoW(0x1013, 0, nullptr, 0));
    set(values[0].key, values[0].name, 1);
    set(values[2].key, values[2].name, 1);

    const auto before = desktop();
    {
        const CQDMVisualEffectController controller;
        CHECK(desktop() == before);
        CHECK(controller.Apply(0x100 | QDMAllVisualEffects) == QDMAllVisualEffects);
        const auto without = desktop();
        CHECK(without.substr(0, 5) == "|off|");
        CHECK(without.find("timeout:  0") != std::string::npos);
        CHECK(without.substr(without.size() - 20) == "00000000000000|00010");
        // Apply the settings again, and by a second controller at the same time.
        controller.Apply(QDMAllVisualEffects);
        const CQDMVisualEffectController other;
        other.Apply(QDMAllVisualEffects);
        other.Undo(QDMAllVisualEffects);
        CHECK(desktop() == without);
        // Undo each group separately.
        controller.Undo(QDMDesktopSettings);
        controller.Undo(QDMWindowAnimation);
        CHECK(desktop().find("timeout:  432") != std::string::npos);
    }
    CHECK(desktop() == before);

    ForkedProcess victim([](const ForkedProcess::Tell& tell) {
        const CQDMVisualEffectController controller;
        controller.Apply(QDMAllVisualEffects);
        tell("off");
        return ::pause();
    });
    REQUIRE(victim.hear() == "off");
    CHECK(desktop() != before);
    victim.signal(SIGKILL);
    victim.wait();
    CHECK(desktop() != before);
    {
        const CQDMVisualEffectController next;
        CHECK(desktop() == before);
    }
    CHECK(desktop() == before);

    // A new choice of the user stays.
    const auto other = (machine.folder() / "forest.png").string();
    std::ofstream{other};
    {
        const CQDMVisualEffectController controller;
        controller.Apply(QDMWallpaper);
        CHECK(platform::setting("wallpaper").empty());
        REQUIRE(platform::setSetting("wallpaper", other));
        // The new wallpaper can be switched off, too.
        controller.Apply(QDMWallpaper);
        CHECK(platform::setting("wallpaper").empty());
        controller.Undo(QDMWallpaper);
        CHECK(platform::setting("wallpaper") == other);
        controller.Apply(QDMWallpaper);
        REQUIRE(platform::setSetting("wallpaper", picture));
    }
    CHECK(platform::setting("wallpaper") == picture);
}
