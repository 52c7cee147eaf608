#include "screen/capture/Frame.h"

#include <utility>

#include "screen/capture/ScreenUpdate.h"

DWORD QDMToFrameFlags(DWORD updateFlags) {
    constexpr std::pair<DWORD, DWORD> table[] = {
        {CQDMScreenUpdate::RefreshAll, CQDMFrame::PaletteChanged},
        {CQDMScreenUpdate::SessionChangeRequested, CQDMFrame::SessionChangeRequested},
        {CQDMScreenUpdate::InputDesktopChanged, CQDMFrame::InputDesktopChanged},
    };
    DWORD flags = 0;
    for (const auto& [update, frame] : table) {
        if (updateFlags & update) flags |= frame;
    }
    return flags;
}
