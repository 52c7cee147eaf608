#include "platform/desktop/KeyboardMap.h"

#include <xkbcommon/xkbcommon-x11.h>

#include <algorithm>
#include <stdexcept>

#include "platform/desktop/PcKeys.h"

namespace platform {
namespace {

// Bits in the result of VkKeyScanExW: the keys to hold.
constexpr WORD shift = 0x100, ctrl = 0x200, alt = 0x400;

// For keys whose usual number is taken by another key.
constexpr BYTE spareVirtualKeys[] = {0xBA, 0xBB, 0xBC, 0xBD, 0xBE, 0xBF, 0xC0, 0xDB, 0xDC, 0xDD,
                                     0xDE, 0xDF, 0xE2, 0x93, 0x94, 0x95, 0x96, 0xE1, 0xE3, 0xE4};

bool isKeypad(BYTE virtualKey) {
    return virtualKey >= 0x60 && virtualKey <= 0x6F;
}

// The layouts that the client knows by name. 0x0C00 stands for a language without a number.
WORD languageOf(const char* name) {
    static constexpr std::pair<const char*, WORD> languages[] = {
        {"English", 0x0409}, {"German", 0x0407},  {"Russian", 0x0419}, {"French", 0x040C},
        {"Spanish", 0x040A}, {"Italian", 0x0410}, {"Polish", 0x0415},  {"Hungarian", 0x040E}};
    const std::string_view text = name ? name : "";
    for (const auto& [language, number] : languages) {
        if (text.rfind(language, 0) == 0) return number;
    }
    return 0x0C00;
}

} // namespace

KeyboardMap::KeyboardMap(const Screen& screen, std::uint16_t device)
    : _context(xkb_context_new(XKB_CONTEXT_NO_FLAGS)) {
    auto* const connection = screen.connection();
    if (!_context || !xkb_x11_setup_xkb_extension(
                         connection, XKB_X11_MIN_MAJOR_XKB_VERSION, XKB_X11_MIN_MINOR_XKB_VERSION,
                         XKB_X11_SETUP_XKB_EXTENSION_NO_FLAGS, nullptr, nullptr, nullptr, nullptr)) {
        throw std::runtime_error("the keyboard can't be read");
    }
    _map.reset(
        xkb_x11_keymap_new_from_device(_context.get(), connection, device, XKB_KEYMAP_COMPILE_NO_FLAGS));
    if (!_map) throw std::runtime_error("the keyboard can't be read");

    for (auto code = xkb_keymap_min_keycode(_map.get()); code <= 255; ++code) {
        if (xkb_keymap_num_layouts_for_key(_map.get(), code) == 0)
            _freeCodes.insert(static_cast<xcb_keycode_t>(code));
    }
    for (const auto& key : pcKeys()) {
        const auto code = xkb_keymap_key_by_name(_map.get(), key.name);
        if (code == XKB_KEYCODE_INVALID || code > 255) continue;
        _keyCodes[key.scanCode] = static_cast<xcb_keycode_t>(code);
        // A key without a character in this layout can still be pressed.
        _freeCodes.erase(static_cast<xcb_keycode_t>(code));
    }
    const auto layouts = std::max(1U, xkb_keymap_num_layouts(_map.get()));
    for (xkb_layout_index_t number = 0; number < layouts; ++number) _layouts.push_back(readLayout(number));
}

// The key of a letter has the letter's number, wherever it is. Other keys have the number of their place on
// an American keyboard, unless it is taken.
KeyboardMap::Layout KeyboardMap::readLayout(xkb_layout_index_t number) const {
    const auto language = languageOf(xkb_keymap_layout_get_name(_map.get(), number));
    // The upper half distinguishes layouts of the same language.
    const bool isFirst = std::none_of(_layouts.begin(), _layouts.end(), [&](const Layout& other) {
        return (reinterpret_cast<ULONG_PTR>(other.handle) & 0xFFFF) == language;
    });
    const ULONG_PTR variant = isFirst ? language : 0xF000 + number;
    Layout layout;
    layout.handle = reinterpret_cast<HKL>(variant << 16 | language);
    // Uses each number only once.
    const auto assign = [&](WORD scanCode, BYTE virtualKey) {
        const bool isNew = layout.scanCodes.emplace(virtualKey, scanCode).second;
        if (isNew) layout.virtualKeys[scanCode] = virtualKey;
        return isNew;
    };
    std::vector<const PcKey*> others;
    for (const auto& key : pcKeys()) {
        const auto code = keyCode(key.scanCode);
        const auto character = code ? xkb_keysym_to_utf32(symbol(code, number)) : 0;
        const bool isLetter = character >= 'a' && character <= 'z';
        const bool isDigit = character >= '0' && character <= '9' && !isKeypad(key.virtualKey);
        if (!(isLetter || isDigit) ||
            !assign(key.scanCode, static_cast<BYTE>(isLetter ? character - 'a' + 'A' : character))) {
            others.push_back(&key);
        }
    }
    for (const auto* const key : others) {
        if (!key->virtualKey || assign(key->scanCode, key->virtualKey)) continue;
        for (const auto spare : spareVirtualKeys) {
            if (assign(key->scanCode, spare)) break;
        }
    }
    addCombinations(layout, number);
    return layout;
}

void KeyboardMap::addCombinations(Layout& layout, xkb_layout_index_t number) const {
    const auto shiftMask = mask(XKB_MOD_NAME_SHIFT), altGrMask = mask("Mod5");
    for (const auto& [scanCode, virtualKey] : layout.virtualKeys) {
        const auto code = keyCode(scanCode);
        if (!code || isKeypad(virtualKey)) continue;
        const auto levels = xkb_keymap_num_levels_for_key(_map.get(), code, number);
        for (xkb_level_index_t level = 0; level < levels; ++level) {
            const xkb_keysym_t* symbols = nullptr;
            if (xkb_keymap_key_get_syms_by_level(_map.get(), code, number, level, &symbols) != 1) continue;
            const char32_t character = xkb_keysym_to_utf32(symbols[0]);
            xkb_mod_mask_t masks[16];
            const auto count =
                xkb_keymap_key_get_mods_for_level(_map.get(), code, number, level, masks, std::size(masks));
            for (std::size_t i = 0; i < count && character; ++i) {
                if (masks[i] & ~(shiftMask | altGrMask)) continue;
                const auto combination = static_cast<WORD>(virtualKey | (masks[i] & shiftMask ? shift : 0) |
                                                           (masks[i] & altGrMask ? ctrl | alt : 0));
                // Prefer the combination with the fewest keys.
                const auto [known, isNew] = layout.combinations.emplace(character, combination);
                if (!isNew && combination < known->second) known->second = combination;
            }
        }
    }
}

xkb_mod_mask_t KeyboardMap::mask(const char* modifier) const {
    const auto index = xkb_keymap_mod_get_index(_map.get(), modifier);
    return index == XKB_MOD_INVALID ? 0 : 1U << index;
}

xkb_layout_index_t KeyboardMap::numberOf(HKL layout) const {
    const auto found = std::find_if(_layouts.begin(), _layouts.end(),
                                    [&](const Layout& each) { return each.handle == layout; });
    return found == _layouts.end() ? 0 : static_cast<xkb_layout_index_t>(found - _layouts.begin());
}

xkb_keysym_t KeyboardMap::symbol(xcb_keycode_t code, xkb_layout_index_t layout) const {
    const xkb_keysym_t* symbols = nullptr;
    const int count = xkb_keymap_key_get_syms_by_level(_map.get(), code, layout, 0, &symbols);
    return count == 1 ? symbols[0] : xkb_keysym_t{XKB_KEY_NoSymbol};
}

bool KeyboardMap::writes(xcb_keycode_t code, char32_t character) const {
    return xkb_keysym_to_utf32(symbol(code, 0)) == character;
}

bool KeyboardMap::isModifier(xcb_keycode_t code) const {
    const auto meaning = symbol(code, 0);
    return (meaning >= XKB_KEY_Shift_L && meaning <= XKB_KEY_Hyper_R) ||
           (meaning >= XKB_KEY_ISO_Lock && meaning <= XKB_KEY_ISO_Level5_Lock) ||
           meaning == XKB_KEY_Num_Lock || meaning == XKB_KEY_Scroll_Lock;
}

HKL KeyboardMap::layout(std::size_t number) const {
    return _layouts[std::min(number, _layouts.size() - 1)].handle;
}

xcb_keycode_t KeyboardMap::keyCode(WORD scanCode) const {
    const auto found = _keyCodes.find(scanCode);
    return found == _keyCodes.end() ? 0 : found->second;
}

BYTE KeyboardMap::virtualKey(WORD scanCode, HKL layout) const {
    const auto& keys = _layouts[numberOf(layout)].virtualKeys;
    const auto found = keys.find(scanCode);
    return found == keys.end() ? 0 : found->second;
}

WORD KeyboardMap::scanCode(BYTE virtualKey, HKL layout) const {
    const auto& keys = _layouts[numberOf(layout)].scanCodes;
    const auto found = keys.find(virtualKey);
    return found == keys.end() ? 0 : found->second;
}

std::optional<WORD> KeyboardMap::combination(char32_t character, HKL layout) const {
    const auto& combinations = _layouts[numberOf(layout)].combinations;
    const auto found = combinations.find(character);
    return found == combinations.end() ? std::nullopt : std::optional(found->second);
}

KeyboardMap::Written KeyboardMap::write(WORD scanCode, BYTE held, bool isCapsLocked, HKL layout) const {
    const auto code = keyCode(scanCode);
    const std::unique_ptr<xkb_state, Releaser> state(code ? xkb_state_new(_map.get()) : nullptr);
    if (!state) return {};
    const bool isAltGr = (held & 6) == 6;
    const auto pressed = (held & 1 ? mask(XKB_MOD_NAME_SHIFT) : 0) | (isAltGr ? mask("Mod5") : 0);
    xkb_state_update_mask(state.get(), pressed, 0, isCapsLocked ? mask(XKB_MOD_NAME_CAPS) : 0, 0, 0,
                          numberOf(layout));
    const auto symbol = xkb_state_key_get_one_sym(state.get(), code);
    const bool isDead = symbol >= XKB_KEY_dead_grave && symbol <= XKB_KEY_dead_greek;
    return {isDead ? 0 : xkb_state_key_get_utf32(state.get(), code), isDead};
}

bool KeyboardMap::hasAltGr(HKL layout) const {
    const auto code = keyCode(0xE038);
    return code && symbol(code, numberOf(layout)) == XKB_KEY_ISO_Level3_Shift;
}

} // namespace platform
