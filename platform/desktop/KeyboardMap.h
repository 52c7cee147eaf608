#pragma once

#include <xkbcommon/xkbcommon.h>

#include <array>
#include <memory>
#include <optional>
#include <set>
#include <unordered_map>
#include <vector>

#include "platform/desktop/Screen.h"
#include "winuser.h"

namespace platform {

// The characters of all keys for injected input, as the X server has them at one moment. There can be several
// layouts. A virtual key belongs to the letter on a key, not to its place.
class KeyboardMap {
public:
    // Throws std::runtime_error when the X server gives no answer.
    KeyboardMap(const Screen& screen, std::uint16_t device);

    // Returns 0 when the keyboard has no such key.
    xcb_keycode_t keyCode(WORD scanCode) const;
    BYTE virtualKey(WORD scanCode, HKL layout) const;
    WORD scanCode(BYTE virtualKey, HKL layout) const;
    // The virtual key that writes a character, and the keys to hold: 1 Shift, 2 Ctrl, 4 Alt. Returns nothing
    // when no key writes it.
    std::optional<WORD> combination(char32_t character, HKL layout) const;
    // The character that a key writes with held keys, and whether it is a dead key.
    struct Written {
        char32_t character = 0;
        bool isDead = false;
    };
    Written write(WORD scanCode, BYTE held, bool isCapsLocked, HKL layout) const;

    // The layout with this number in the X server.
    HKL layout(std::size_t number) const;
    // Whether the right Alt key selects the third character of a key.
    bool hasAltGr(HKL layout) const;
    // Keys without a character.
    const std::set<xcb_keycode_t>& freeCodes() const { return _freeCodes; }
    bool writes(xcb_keycode_t code, char32_t character) const;
    // For example Shift and Caps Lock.
    bool isModifier(xcb_keycode_t code) const;

private:
    struct Layout {
        HKL handle;
        std::unordered_map<WORD, BYTE> virtualKeys;
        std::unordered_map<BYTE, WORD> scanCodes;
        std::unordered_map<char32_t, WORD> combinations;
    };

    Layout readLayout(xkb_layout_index_t number) const;
    void addCombinations(Layout& layout, xkb_layout_index_t number) const;
    xkb_layout_index_t numberOf(HKL layout) const;
    // The character without held keys.
    xkb_keysym_t symbol(xcb_keycode_t code, xkb_layout_index_t layout) const;
    xkb_mod_mask_t mask(const char* modifier) const;

    struct Releaser {
        void operator()(xkb_context* context) const { xkb_context_unref(context); }
        void operator()(xkb_keymap* map) const { xkb_keymap_unref(map); }
        void operator()(xkb_state* state) const { xkb_state_unref(state); }
    };
    const std::unique_ptr<xkb_context, Releaser> _context;
    std::unique_ptr<xkb_keymap, Releaser> _map;
    std::unordered_map<WORD, xcb_keycode_t> _keyCodes;
    std::vector<Layout> _layouts;
    std::set<xcb_keycode_t> _freeCodes;
};

} // namespace platform
