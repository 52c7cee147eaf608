#include "screen/keyboard/KeyboardHost.h"

#include "screen/keyboard/KeyboardInjector.h"
#include "screen/keyboard/TransportKeys.h"
#include "screen/runtime/Log.h"

namespace {

constexpr char runtimeVersion[] = "2.5.1.288";
constexpr int libraryVersion[] = {2, 2, 0, 447};

// The values of a packet's action.
constexpr int down = 1, kind = 6, virtualKey = 0, transportKey = 2;
constexpr int normalMode = 0x10000, withoutLocks = 0x20000;

struct Swap {
    int from;
    int to;
};
constexpr Swap virtualKeySwaps[] = {
    {VK_MENU, VK_LWIN}, {VK_LMENU, VK_LWIN}, {VK_LWIN, VK_LMENU}, {VK_RWIN, VK_RMENU}, {VK_RMENU, VK_RWIN}};
constexpr Swap transportKeySwaps[] = {{transportkeys::leftWindows, transportkeys::leftAlt},
                                      {transportkeys::leftAlt, transportkeys::leftWindows},
                                      {transportkeys::rightAlt, transportkeys::rightWindows},
                                      {transportkeys::rightWindows, transportkeys::rightAlt}};

template <std::size_t count>
int swapped(const Swap (&swaps)[count], int key) {
    for (const auto& [from, to] : swaps) {
        if (from == key) return to;
    }
    return key;
}

int modeOf(int action) {
    return action & normalMode ? 0 : action & withoutLocks ? 3 : -1;
}

} // namespace

CQDMKbHost::CQDMKbHost(std::unique_ptr<IQDMKbInjector> injector)
    : _injector(injector ? std::move(injector) : std::make_unique<CQDMKbWinInjector>()) {
    QDMLog(QDMLogLevel::Info, "QDMKeyboard", "CQDMKbHost",
           "Created new rcsvruntime instance for the keyboard lib host. RCSVRuntime library version: %s",
           runtimeVersion);
    QDMLog(QDMLogLevel::Info, "QDMKeyboard", "CQDMKbHost",
           "Created new keyboard host instance. QDMKeyboard library version: %d.%d.%d.%d.", libraryVersion[0],
           libraryVersion[1], libraryVersion[2], libraryVersion[3]);
}

CQDMKbHost::~CQDMKbHost() {
    _handler.ReleaseAll();
}

bool CQDMKbHost::isConsumed(DWORD virtualKey, QDMKeyCode code, bool isDown) const {
    return _packetFilter && _packetFilter->HandleKeyEvent({virtualKey, code, isDown, _state.modifiers()});
}

bool CQDMKbHost::HandlePacket(const QDMKeyboardPacket& packet) {
    const bool isDown = packet.action & down;
    const auto character = static_cast<char32_t>(packet.character);
    auto key = packet.key;
    if ((packet.action & kind) == virtualKey) {
        if (_isAltCmdSwapped) key = swapped(virtualKeySwaps, key);
        const auto number = static_cast<DWORD>(key);
        if (_packetFilter && isConsumed(number, QDMKeyboardLayout().keyCode(number), isDown)) return true;
        _handler.HandleVirtualKey(number, character, isDown);
        return true;
    }
    if (_isAltCmdSwapped) key = swapped(transportKeySwaps, key);
    const auto code = transportkeys::keyCode(key);
    if (_packetFilter && isConsumed(QDMKeyboardLayout().virtualKey(code), code, isDown)) return true;
    if ((packet.action & kind) == transportKey) return _handler.HandleTransportKey(key, isDown);
    return _handler.HandleTransportChar(key, character, packet.modifier, isDown, modeOf(packet.action));
}
