#include "platform/desktop/InjectedInput.h"

#include <xcb/xinput.h>
#include <xcb/xtest.h>
#include <xkbcommon/xkbcommon.h>

#include <algorithm>
#include <stdexcept>
#include <utility>

// A member in the XCB header has a C++ keyword as its name.
#define explicit isExplicit
#include <xcb/xkb.h>
#undef explicit

#include "platform/desktop/ExtraInfo.h"
#include "platform/desktop/InputDevices.h"
#include "platform/system/ProcessStatus.h"

namespace platform {
namespace {

using namespace std::chrono_literals;

constexpr WORD leftCtrl = 0x1D, rightCtrl = 0xE01D, leftAlt = 0x38, rightAlt = 0xE038, capsLock = 0x3A;
constexpr WORD leftShift = 0x2A, rightShift = 0x36, leftWindows = 0xE05B, rightWindows = 0xE05C;

// Programs notice a new keyboard map after a while. A key code may only get another character after that
// time.
constexpr auto readingTime = 500ms;
constexpr auto loanTime = 2s;
constexpr auto capsLockTime = 300ms;

std::uint16_t playedKeyboard(const Screen& screen) {
    if (screen.hasExtension(xcb_test_id) && screen.hasExtension(xcb_xkb_id)) {
        for (const auto& device : inputDevices(screen)) {
            if (device.isKeyboard && device.isPlayed) return device.id;
        }
    }
    throw std::runtime_error("the screen lets no program play the keyboard");
}

XcbReply<xcb_xkb_get_state_reply_t> keyboardState(const Screen& screen, std::uint16_t device) {
    return XcbReply<xcb_xkb_get_state_reply_t>(xcb_xkb_get_state_reply(
        screen.connection(), xcb_xkb_get_state(screen.connection(), device), nullptr));
}

bool isLockedOn(const Screen& screen, std::uint16_t device) {
    const auto state = keyboardState(screen, device);
    return state && state->lockedMods & XCB_MOD_MASK_LOCK;
}

} // namespace

bool InjectedInput::with(const std::function<void(InjectedInput&)>& use) try {
    static std::mutex mutex;
    static std::unique_ptr<InjectedInput> input;
    const std::lock_guard lock(mutex);
    // A broken connection is only noticed by reading.
    if (input && !input->isThere()) input = nullptr;
    if (!input) input = std::make_unique<InjectedInput>();
    const std::lock_guard inputLock(input->_mutex);
    use(*input);
    xcb_flush(input->_screen.connection());
    return input->_screen.isAlive();
} catch (const std::runtime_error&) {
    return false;
}

bool InjectedInput::isThere() {
    const std::lock_guard lock(_mutex);
    readEvents();
    return _screen.isAlive();
}

InjectedInput::InjectedInput() : _device(playedKeyboard(_screen)) {
    auto* const connection = _screen.connection();
    XcbReply<xcb_xkb_use_extension_reply_t>(
        xcb_xkb_use_extension_reply(connection, xcb_xkb_use_extension(connection, 1, 0), nullptr));
    _keyboardEvent = xcb_get_extension_data(connection, &xcb_xkb_id)->first_event;
    constexpr std::uint16_t events = XCB_XKB_EVENT_TYPE_NEW_KEYBOARD_NOTIFY | XCB_XKB_EVENT_TYPE_MAP_NOTIFY;
    constexpr std::uint16_t parts = XCB_XKB_MAP_PART_KEY_TYPES | XCB_XKB_MAP_PART_KEY_SYMS |
                                    XCB_XKB_MAP_PART_MODIFIER_MAP | XCB_XKB_MAP_PART_VIRTUAL_MODS;
    xcb_xkb_select_events(connection, _device, events, 0, events, parts, parts, nullptr);
    const std::uint32_t wanted = XCB_EVENT_MASK_STRUCTURE_NOTIFY;
    xcb_change_window_attributes(connection, _screen.root(), XCB_CW_EVENT_MASK, &wanted);

    restoreKeyboardAfterDeadProcess();
    _note.process = currentProcess().number();
    _note.isRepeating = isRepeating(_screen, anyKeyboard);
    _note.write(_screen);
    if (_note.isRepeating) stopRepeating();
}

// The X server would repeat a held key, even after the death of the process that has pressed it. On Windows,
// the program itself repeats keys.
void InjectedInput::stopRepeating() const {
    if (keyboardInUse(_screen) != _device) return setRepeating(_screen, _device, false);
    // The settings of the keyboard in use are those of all programs. To change them, change those of all
    // keyboards.
    setRepeating(_screen, anyKeyboard, false);
    for (const auto& device : inputDevices(_screen)) {
        if (device.isKeyboard && !device.isPlayed) setRepeating(_screen, device.id, true);
    }
}

InjectedInput::~InjectedInput() {
    {
        const std::lock_guard lock(_mutex);
        while (!_codesDown.empty()) release(*_codesDown.begin());
        while (!_buttonsDown.empty()) setButton(*_buttonsDown.begin(), false);
        _isEnding = true;
    }
    _change.notify_all();
    if (_returns.joinable()) _returns.join();
    if (_note.isRepeating) setRepeating(_screen, anyKeyboard, true);
    InputNote::remove(_screen);
    // Wait for an answer: requests that have not arrived are lost when the connection closes.
    XcbReply<xcb_get_input_focus_reply_t>(
        xcb_get_input_focus_reply(_screen.connection(), xcb_get_input_focus(_screen.connection()), nullptr));
}

void InjectedInput::readEvents() {
    while (const XcbReply<xcb_generic_event_t> event{xcb_poll_for_event(_screen.connection())}) {
        const std::uint8_t type = event->response_type & 0x7F;
        if (type == XCB_CONFIGURE_NOTIFY) _desktop.reset();
        if (type == XCB_MAPPING_NOTIFY) _areButtonsSwapped.reset();
        if (type != _keyboardEvent) continue;
        const auto& change = reinterpret_cast<const xcb_xkb_map_notify_event_t&>(*event);
        // Ignore changes that this object has made itself.
        const bool isLoan =
            change.xkbType == XCB_XKB_MAP_NOTIFY && change.nKeySyms == 1 && _note.lent[change.firstKeySym];
        if (!isLoan) _keyboard.reset();
    }
}

const KeyboardMap& InjectedInput::keyboard() {
    if (_keyboard) return *_keyboard;
    _keyboard.emplace(_screen, _device);
    // A new layout has removed the characters that this object had added.
    for (auto loan = _loans.begin(); loan != _loans.end();) {
        const auto& [code, about] = *loan;
        if (_keyboard->writes(code, about.character)) {
            ++loan;
        } else {
            // Release the key now. Later it would not be found any more.
            release(code);
            _note.lent[code] = false;
            loan = _loans.erase(loan);
        }
    }
    return *_keyboard;
}

HKL InjectedInput::layout() {
    const auto state = keyboardState(_screen, anyKeyboard);
    return keyboard().layout(state ? state->group : 0);
}

const RECT& InjectedInput::desktop() {
    if (!_desktop) {
        const XcbReply<xcb_get_geometry_reply_t> size(xcb_get_geometry_reply(
            _screen.connection(), xcb_get_geometry(_screen.connection(), _screen.root()), nullptr));
        _desktop = size ? RECT{0, 0, size->width, size->height} : RECT{};
    }
    return *_desktop;
}

bool InjectedInput::areButtonsSwapped() {
    if (!_areButtonsSwapped) {
        const XcbReply<xcb_get_pointer_mapping_reply_t> reply(xcb_get_pointer_mapping_reply(
            _screen.connection(), xcb_get_pointer_mapping(_screen.connection()), nullptr));
        const auto* const map = reply ? xcb_get_pointer_mapping_map(reply.get()) : nullptr;
        _areButtonsSwapped =
            map && xcb_get_pointer_mapping_map_length(reply.get()) >= 3 && map[0] == 3 && map[2] == 1;
    }
    return *_areButtonsSwapped;
}

// -- The mouse

void InjectedInput::move(int x, int y) {
    const auto clamp = [](int value) { return static_cast<std::int16_t>(std::clamp(value, 0, 32767)); };
    xcb_test_fake_input(_screen.connection(), XCB_MOTION_NOTIFY, 0, XCB_CURRENT_TIME, _screen.root(),
                        clamp(x), clamp(y), 0);
}

void InjectedInput::setButton(std::uint8_t button, bool isDown) {
    isDown ? void(_buttonsDown.insert(button)) : void(_buttonsDown.erase(button));
    withExtraInfo([&] {
        xcb_test_fake_input(_screen.connection(), isDown ? XCB_BUTTON_PRESS : XCB_BUTTON_RELEASE, button,
                            XCB_CURRENT_TIME, XCB_NONE, 0, 0, 0);
    });
}

// The X server sends these three to all programs in this order.
void InjectedInput::withExtraInfo(const std::function<void()>& play) const {
    if (!_extraInfo) return play();
    sendExtraInfo(_screen, _extraInfo);
    play();
    // The answer contains the time until which the extra information applies.
    const XcbReply<xcb_get_input_focus_reply_t> played(
        xcb_get_input_focus_reply(_screen.connection(), xcb_get_input_focus(_screen.connection()), nullptr));
    sendExtraInfo(_screen, 0);
}

void InjectedInput::turnWheel(int amount, bool isHorizontal) {
    constexpr int notch = 120;
    auto& sum = _wheel[isHorizontal];
    // When the wheel changes its direction, drop the rest of the last notch.
    if ((sum > 0) != (amount > 0)) sum = 0;
    sum += std::clamp(amount, -100 * notch, 100 * notch);
    for (; std::abs(sum) >= notch; sum += sum > 0 ? -notch : notch) {
        const std::uint8_t button = isHorizontal ? (sum > 0 ? 7 : 6) : sum > 0 ? 4 : 5;
        setButton(button, true);
        setButton(button, false);
    }
}

// -- The keyboard

bool InjectedInput::setKey(WORD scanCode, bool isDown) {
    const auto code = keyboard().keyCode(scanCode);
    if (!code) return false;
    if (isDown) {
        _keysDown.insert(scanCode);
    } else {
        _keysDown.erase(scanCode);
    }
    // The technician changes Caps Lock as the customer sees it.
    if (scanCode == capsLock) returnCapsLock();
    if (scanCode == leftCtrl || scanCode == rightAlt) {
        setAltGr(scanCode, isDown);
    } else if (isDown) {
        pressAsLocked(scanCode, code);
    } else {
        release(code);
    }
    return true;
}

bool InjectedInput::isCapsLocked() const {
    return _note.capsLockDevice || isLockedOn(_screen, anyKeyboard);
}

// Caps Lock is switched off while keys are injected. So Shift replaces its effect on letters.
void InjectedInput::pressAsLocked(WORD scanCode, xcb_keycode_t code) {
    const auto isHeld = [&](WORD key) { return _codesDown.count(keyboard().keyCode(key)) > 0; };
    const bool isAltGr = isHeld(rightAlt) && keyboard().hasAltGr(layout());
    const bool isShortcut = isHeld(leftCtrl) || isHeld(rightCtrl) || isHeld(leftAlt) || isHeld(leftWindows) ||
                            isHeld(rightWindows) || (isHeld(rightAlt) && !isAltGr);
    if (isShortcut || !isCapsLocked()) return press(code);

    const bool isShifted = isHeld(leftShift) || isHeld(rightShift);
    const auto written = [&](bool withShift, bool withCapsLock) {
        const auto held = static_cast<BYTE>(withShift | (isAltGr ? 6 : 0));
        return keyboard().write(scanCode, held, withCapsLock, layout()).character;
    };
    const auto wanted = written(isShifted, true);
    if (wanted == written(isShifted, false) || wanted != written(!isShifted, false)) return press(code);

    std::vector<xcb_keycode_t> shifts;
    for (const auto key : {leftShift, rightShift}) {
        if (isHeld(key) || (!isShifted && key == leftShift)) shifts.push_back(keyboard().keyCode(key));
    }
    switchCapsLockOff();
    for (const auto shift : shifts) fakeKey(_screen, shift, !isShifted);
    press(code);
    for (const auto shift : shifts) fakeKey(_screen, shift, isShifted);
}

// Windows reports AltGr as Ctrl with the right Alt key. On X11, AltGr is a single key, and an extra Ctrl
// would turn characters into shortcuts.
void InjectedInput::setAltGr(WORD scanCode, bool isDown) {
    const auto ctrlCode = keyboard().keyCode(leftCtrl), altCode = keyboard().keyCode(rightAlt);
    const bool isAltGr = _keysDown.count(rightAlt) > 0 && keyboard().hasAltGr(layout());
    if (scanCode == leftCtrl) {
        if (!isDown) release(ctrlCode);
        if (isDown && !isAltGr) press(ctrlCode);
    } else if (isDown) {
        _isCtrlHidden = isAltGr && _codesDown.count(ctrlCode) > 0;
        if (_isCtrlHidden) release(ctrlCode);
        press(altCode);
    } else {
        release(altCode);
        if (std::exchange(_isCtrlHidden, false) && _keysDown.count(leftCtrl)) press(ctrlCode);
    }
}

void InjectedInput::press(xcb_keycode_t code) {
    // The X server ignores a second press of a held key.
    if (!_codesDown.insert(code).second) {
        if (keyboard().isModifier(code)) return;
        fakeKey(_screen, code, false);
    } else if (_codesDown.size() == 1 && code != keyboard().keyCode(capsLock)) {
        switchCapsLockOff();
    }
    withExtraInfo([&] { fakeKey(_screen, code, true); });
}

void InjectedInput::release(xcb_keycode_t code) {
    if (!_codesDown.erase(code)) return;
    withExtraInfo([&] { fakeKey(_screen, code, false); });
    _lastKey = Clock::now();
    if (_codesDown.empty()) _change.notify_all();
}

// Programs disagree on what an injected key writes while Caps Lock is on. All of them only follow the Caps
// Lock key of the keyboard on which it was switched on.
void InjectedInput::switchCapsLockOff() {
    if (_note.capsLockDevice || !isCapsLocked()) return;
    for (const auto& device : inputDevices(_screen)) {
        if (!device.isKeyboard || device.isPlayed) continue;
        if (!_note.capsLockDevice || isLockedOn(_screen, device.id)) _note.capsLockDevice = device.id;
    }
    if (!_note.capsLockDevice) return;
    _note.capsLock = keyboard().keyCode(capsLock);
    _note.write(_screen);
    tapKey(_screen, _note.capsLockDevice, _note.capsLock);
    planReturns();
}

bool InjectedInput::setCharacter(char32_t character, bool isDown) {
    if (!isDown) {
        for (const auto& [code, loan] : _loans) {
            if (loan.character == character) release(code);
        }
        return true;
    }
    const auto code = borrow(character);
    if (code) press(code);
    return code != 0;
}

xcb_keycode_t InjectedInput::borrow(char32_t character) {
    const auto symbol = xkb_utf32_to_keysym(character);
    if (symbol == XKB_KEY_NoSymbol) return 0;
    for (auto& [code, loan] : _loans) {
        if (loan.character != character) continue;
        _lastLoan = loan.lastUse = Clock::now();
        return code;
    }
    // Take a key without a character, or the one whose character was added first.
    xcb_keycode_t code = 0;
    Clock::time_point oldest = Clock::time_point::max();
    auto candidates = keyboard().freeCodes();
    for (const auto& [lent, loan] : _loans) candidates.insert(lent);
    for (const auto candidate : candidates) {
        const auto loan = _loans.find(candidate);
        const auto lastUse = loan == _loans.end() ? Clock::time_point::min() : loan->second.lastUse;
        if (lastUse >= oldest || _codesDown.count(candidate)) continue;
        oldest = lastUse;
        code = candidate;
    }
    if (!code) return 0;
    if (oldest != Clock::time_point::min()) {
        xcb_flush(_screen.connection());
        std::this_thread::sleep_until(oldest + readingTime);
    }
    if (!_note.lent[code]) {
        _note.lent[code] = true;
        _note.write(_screen);
    }
    setSymbol(_screen, code, symbol);
    _lastLoan = Clock::now();
    _loans[code] = {character, _lastLoan};
    planReturns();
    return code;
}

// -- Restoring the keyboard

void InjectedInput::returnCapsLock() {
    if (!_note.capsLockDevice) return;
    tapKey(_screen, _note.capsLockDevice, _note.capsLock);
    _note.capsLockDevice = 0;
    _note.write(_screen);
}

void InjectedInput::returnLoans() {
    if (_loans.empty()) return;
    for (const auto& [code, loan] : _loans) setSymbol(_screen, code, XCB_NO_SYMBOL);
    _loans.clear();
    _note.lent.reset();
    _note.write(_screen);
}

void InjectedInput::planReturns() {
    if (!_returns.joinable()) _returns = std::thread([this] { runReturns(); });
    _change.notify_all();
}

void InjectedInput::runReturns() {
    std::unique_lock lock(_mutex);
    while (!_isEnding) {
        const auto end = [&](bool isLent, Clock::time_point time) {
            return isLent && _codesDown.empty() ? time : Clock::time_point::max();
        };
        const auto capsLockEnd = end(_note.capsLockDevice, _lastKey + capsLockTime);
        const auto loanEnd = end(!_loans.empty(), _lastLoan + loanTime);
        const auto next = std::min(capsLockEnd, loanEnd);
        if (next == Clock::time_point::max()) {
            _change.wait(lock);
        } else if (_change.wait_until(lock, next) == std::cv_status::timeout) {
            if (next == capsLockEnd) returnCapsLock();
            if (next == loanEnd) returnLoans();
            xcb_flush(_screen.connection());
        }
    }
    // Programs may still be about to read the keyboard map.
    if (!_loans.empty()) std::this_thread::sleep_until(_lastLoan + readingTime);
    returnCapsLock();
    returnLoans();
}

} // namespace platform
