#pragma once

#include "common/ScopedHandle.h"
#include "screen/effects/Setting.h"
#include "screen/runtime/Log.h"

// What makes a desktop pleasant and its picture expensive.
enum QDMVisualEffect : DWORD {
    QDMWallpaper = 1,
    // Web content on the desktop.
    QDMDesktopComponents = 2,
    // Fading menus, smooth scrolling, the screen saver and their like.
    QDMDesktopSettings = 4,
    QDMDesktopComposition = 8,
    QDMPeekPreviews = 0x10,
    // Of windows that are minimised and restored.
    QDMWindowAnimation = 0x20,
    QDMTransparency = 0x40,
    QDMAllVisualEffects = 0x7F,
};

// Switches such effects off for the user at the console, and back on exactly as they were: at its own end at
// the latest. What a killed process has left switched off comes back with the next controller, whoever makes
// it.
class CQDMVisualEffectController : private TQDMLogFacilityW<CQDMVisualEffectController> {
public:
    CQDMVisualEffectController();
    ~CQDMVisualEffectController();
    CQDMVisualEffectController(const CQDMVisualEffectController&) = delete;
    CQDMVisualEffectController& operator=(const CQDMVisualEffectController&) = delete;

    // Both return those that they know. While another controller lives, that one alone decides.
    DWORD Apply(DWORD effects) const;
    DWORD Undo(DWORD effects) const;

private:
    // Open while it lives. Other users can't open it, and so can't keep it there.
    common::ScopedHandle _mark;
    // Also where a stranger has taken the mark's name.
    const bool _decides;
    // What was there before, by the names of what was changed.
    const CQDMSetting _records;
};
