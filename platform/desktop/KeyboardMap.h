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

// What the keys write that a program plays, as the X server has it at one moment. A customer can have several
// layouts and change between them; a virtual key follows the letter that is written on a key, not its place.
class KeyboardMap {
public:
    // Throws std::runtime_error when the server does not say.
    KeyboardMap(const Screen& screen, std::uint16_t device);

    // 0 when this keyboard has no such key.
    xcb_keycode_t keyCode(WORD scanCode) const;
    BYTE virtualKey(WORD scanCode, HKL layout) const;
    WORD scanCode(BYTE virtualKey, HKL layout) const;
    // The virtual key that writes a character, with the keys to hold meanwhile: 1 Shift, 2 Ctrl, 4 Alt.
    // Nothing when none does.
    std::optional<WORD> combination(char32_t character, HKL layout) const;
    // What a key writes with the same keys held. A dead key says so.
    struct Written {
        char32_t character = 0;
        bool isDead = false;
    };
    Written write(WORD scanCode, BYTE held, bool isCapsLocked, HKL layout) const;

    // The layout with that number at the server.
    HKL layout(std::size_t number) const;
    // Whether the right Alt key is the one for a key's third character.
    bool hasAltGr(HKL layout) const;
    // Keys that write nothing.
    const std::set<xcb_keycode_t>& freeCodes() const { return _freeCodes; }
    bool writes(xcb_keycode_t code, char32_t character) const;
    // Such as Shift, and Caps Lock.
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
    // Without any other key.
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
