#include "screen/keyboard/KeyboardHost.h"

#include <catch2/catch.hpp>
#include <mutex>
#include <optional>

#include "common/RegKey.h"
#include "support/ActAs.h"
#include "support/CustomerHand.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/ScreenSession.h"
#include "support/TestMachine.h"

namespace {

// Writes the keys into a text: "+1E " for a press, "-1E " for a release, and characters in quotes.
class FakeInjector final : public IQDMKbInjector {
public:
    explicit FakeInjector(std::string& log) : _log(log) {}

    bool InjectKey(QDMKeyCode code, bool isDown, QDMModifiers) override {
        return note("%c%X ", code, isDown);
    }
    bool InjectVirtualKey(DWORD key, bool isDown, QDMModifiers) override {
        return note("%cv%X ", key, isDown);
    }
    bool InjectChar(char16_t unit, bool isDown, QDMModifiers) override {
        return note("%c'%X' ", unit, isDown);
    }
    QDMModifiers ReadModifiers() override { return 0; }

private:
    bool note(const char* format, DWORD value, bool isDown) {
        char text[16];
        std::snprintf(text, sizeof text, format, isDown ? '+' : '-', value);
        _log += text;
        return true;
    }
    std::string& _log;
};

// Writes down all keys, and holds Escape back.
struct Filter final : IQDMKbPacketFilter {
    explicit Filter(std::string& log) : log(log) {}
    bool HandleKeyEvent(const QDMKeyEvent& event) override {
        constexpr DWORD escape = 27;
        log += std::to_string(event.virtualKey) + (event.isDown ? "? " : "! ");
        return event.virtualKey == escape;
    }
    std::string& log;
};

struct Listener final : IQDMKbLayoutListener {
    void OnLayoutChanged(const std::wstring& language, const std::wstring& layout) override {
        const std::lock_guard lock(_mutex);
        _names.push_back(language + L'/' + layout);
    }
    bool hasHeard(const std::vector<std::wstring>& names) {
        return Installation::waitFor(
            [&] {
                const std::lock_guard lock(_mutex);
                return _names == names;
            },
            std::chrono::seconds(10));
    }

private:
    std::mutex _mutex;
    std::vector<std::wstring> _names;
};

constexpr int released = 0, down = 1, virtualKey = 0, transportKey = 2, character = 4, withoutLocks = 0x20000;
constexpr int ctrl = 98, leftWindows = 99, leftAlt = 100, rightAlt = 102, rightShift = 92, leftShift = 80;
constexpr int capsLock = 64, numLock = 112, keyA = 65, keyZ = 82, one = 23, none = -1;

} // namespace

TEST_CASE("Each stroke becomes the keys that mean it on the customer's keyboard") {
    struct Case {
        const char* about;
        std::vector<QDMKeyboardPacket> packets;
        const char* keys;
    };
    const Case cases[] = {
        {"a key by its place", {{transportKey | down, keyA}, {transportKey | released, keyA}}, "+1E -1E "},
        {"no key",
         {{transportKey | down, none}, {transportKey | down, 111}, {transportKey | down, 31337}},
         ""},
        {"a capital letter",
         {{character | down, keyA, 'A'}, {character | released, keyA, 'A'}},
         "+2A +1E -2A -1E "},
        {"a capital letter with Shift held",
         {{character | down, rightShift},
          {character | down, keyA, 'A', 16},
          {character | released, keyA, 'A', 16}},
         "+36 +1E -1E "},
        {"a character that needs no Shift here",
         {{character | down, leftShift},
          {character | down, one, '/', 2},
          {character | released, one, '/', 2}},
         "+2A -2A +35 +2A -35 "},
        {"a character that no key writes",
         {{character | down, 0, 0x20AC}, {character | released, 0, 0x20AC}},
         "+'20AC' -'20AC' "},
        {"one that UTF-16 writes in two",
         {{character | down, 0, 0x1F600}, {character | released, 0, 0x1F600}},
         "+'D83D' +'DE00' -'D83D' -'DE00' "},
        {"such a character while Alt is held",
         {{character | down, leftAlt}, {character | down, none, 0x20AC, 1}},
         "+38 +1D +'20AC' -1D "},
        {"what an input method writes while Shift is held",
         {{character | down, leftShift},
          {character | down, 0, 0xFF1F},
          {character | released, 0, 0xFF1F},
          {character | down, 0, 'a'},
          {character | released, 0, 'a'}},
         "+2A +'FF1F' -'FF1F' -2A +1E +2A -1E "},
        {"a shortcut",
         {{character | down, ctrl}, {character | down, keyA, 'a'}, {character | released, keyA, 'a'}},
         "+1D +1E -1E "},
        {"a letter that is let go after Shift has come",
         {{character | down, keyA, 'a'}, {character | down, leftShift}, {character | released, keyA, 'a'}},
         "+1E +2A -1E "},
        {"AltGr as a key of its own", {{character | down, rightAlt}}, "+38 "},
        {"a lock in a mode without locks", {{character | down | withoutLocks, numLock}}, ""},
        {"a lock that is held", {{character | down, capsLock}, {character | down, capsLock}}, "+3A "},
        {"a held key", {{transportKey | down, keyA}, {transportKey | down, keyA}}, "+1E +1E "},
        {"a virtual key", {{virtualKey | down, 37}, {virtualKey | released, 37}}, "+v25 -v25 "},
        {"a virtual key that writes with Shift what needs none here",
         {{virtualKey | down, 16}, {virtualKey | down, '7', '/'}, {virtualKey | released, '7', '/'}},
         "+vA0 -2A +35 +2A -35 "},
        {"a virtual key that writes",
         {{virtualKey | down, 'Z', 'z'}, {virtualKey | released, 'Z', 'z'}},
         "+2C -2C "},
    };
    const TestMachine machine;
    const MachineScreen screen;
    for (const auto& [about, packets, keys] : cases) {
        INFO(about);
        std::string log;
        CQDMKbHost host(std::make_unique<FakeInjector>(log));
        for (const auto& packet : packets) host.HandlePacket(packet);
        CHECK(log == keys);
        log.clear();
        host.ReleaseAllKeys();
        CHECK(host.GetModifierState() == 0);
        CHECK(log.find('+') == std::string::npos);
        log.clear();
        host.ReleaseAllKeys();
        CHECK(log == "");
    }

    std::string log;
    CQDMKbHost host(std::make_unique<FakeInjector>(log));
    host.SetSwapAltCmd(true);
    host.HandlePacket({transportKey | down, leftWindows});
    host.HandlePacket({transportKey | down, rightAlt});
    CHECK(std::exchange(log, {}) == "+38 +E05C ");
    host.ReleaseAllKeys();
    host.SetModifierState(modifiers::leftCtrl | modifiers::leftShift);
    log.clear();
    host.SetModifierState(modifiers::leftCtrl | modifiers::leftAlt);
    CHECK(std::exchange(log, {}) == "-2A +38 ");
    host.SetRawScancodeMode(true);
    host.HandlePacket({virtualKey | down, 0x2C << 16});
    CHECK(log == "+2C ");

    // Caps Lock does not change characters and shortcuts.
    CustomerHand().tap(66);
    log.clear();
    CQDMKbHost locked(std::make_unique<FakeInjector>(log));
    for (const auto& packet : {QDMKeyboardPacket{virtualKey | down, 'A', 'a'},
                               {virtualKey | released, 'A', 'a'},
                               {virtualKey | down, 17},
                               {virtualKey | down, 'A', 'a'}}) {
        locked.HandlePacket(packet);
    }
    CHECK(log == "+2A +1E -2A -1E +vA2 +1E ");
    CustomerHand().tap(66);

    // The key of a letter depends on the customer's layout.
    runOnHost("setxkbmap de");
    log.clear();
    CQDMKbHost german(std::make_unique<FakeInjector>(log));
    german.HandlePacket({character | down, keyZ, 'z'});
    german.HandlePacket({character | released, keyZ, 'z'});
    german.HandlePacket({character | down, none, '@'});
    german.HandlePacket({character | released, none, '@'});
    CHECK(log == "+15 -15 +E038 +1D +10 -E038 -1D -10 ");
}

TEST_CASE("A filter can hold keys back, and a listener gets each change of the layout") {
    const TestMachine machine;
    const MachineScreen screen;
    std::string log;
    CQDMKbHost host(std::make_unique<FakeInjector>(log));
    Filter filter(log);
    host.SetPacketFilter(&filter);
    constexpr int escape = 1;
    host.HandlePacket({transportKey | down, escape});
    host.HandlePacket({character | down, keyA, 'a'});
    host.HandlePacket({virtualKey | released, 27});
    CHECK(log == "27? 65? +1E 27! ");

    common::util::RegKey key;
    std::optional<ActAs> administrator(platform::systemIdentity());
    RegCreateKeyExW(HKEY_LOCAL_MACHINE, L"SYSTEM\\CurrentControlSet\\Control\\Keyboard Layouts\\00010409", 0,
                    nullptr, 0, KEY_WRITE, nullptr, key.receive(), nullptr);
    common::util::writeText(key.get(), L"Layout Id", L"0001");
    common::util::writeText(key.get(), L"Layout Text", L"United States-Dvorak");
    administrator.reset();
    Listener listener;
    host.SetLayoutListener(&listener);
    REQUIRE(host.StartLayoutTracking());
    CHECK(listener.hasHeard({L"US/US"}));
    runOnHost("setxkbmap de");
    CHECK(listener.hasHeard({L"US/US", L"German/German"}));
    runOnHost("setxkbmap us,us ,dvorak -option grp:menu_toggle");
    CHECK(listener.hasHeard({L"US/US", L"German/German", L"US/US"}));
    // This key changes to the second layout.
    constexpr int menu = 135;
    CustomerHand().tap(menu);
    CHECK(listener.hasHeard({L"US/US", L"German/German", L"US/US", L"US/United States-Dvorak"}));
    host.StopLayoutTracking();
}
