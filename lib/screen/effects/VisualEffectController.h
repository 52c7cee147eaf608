#pragma once

#include "common/ScopedHandle.h"
#include "screen/effects/Setting.h"
#include "screen/runtime/Log.h"

// Effects that make pictures of the desktop larger or more frequent.
enum QDMVisualEffect : DWORD {
    QDMWallpaper = 1,
    // Web content on the desktop.
    QDMDesktopComponents = 2,
    // Fading menus, smooth scrolling, the screen saver and similar effects.
    QDMDesktopSettings = 4,
    QDMDesktopComposition = 8,
    QDMPeekPreviews = 0x10,
    // The animation of minimised and restored windows.
    QDMWindowAnimation = 0x20,
    QDMTransparency = 0x40,
    QDMAllVisualEffects = 0x7F,
};

// Switches visual effects off for the user at the console, and restores them exactly, at the latest in its
// destructor. If a process was killed before that, the next controller of any process restores them.
class CQDMVisualEffectController : private TQDMLogFacilityW<CQDMVisualEffectController> {
public:
    CQDMVisualEffectController();
    ~CQDMVisualEffectController();
    CQDMVisualEffectController(const CQDMVisualEffectController&) = delete;
    CQDMVisualEffectController& operator=(const CQDMVisualEffectController&) = delete;

    // Both return the effects that they know. While another controller lives, only that one changes effects.
    DWORD Apply(DWORD effects) const;
    DWORD Undo(DWORD effects) const;

private:
    // Marks the active controller. Other users can't open the mark, so they can't block it.
    common::ScopedHandle _mark;
    // Also true when another program has taken the name of the mark.
    const bool _decides;
    // The former values, by the names of the properties.
    const CQDMSetting _records;
};
