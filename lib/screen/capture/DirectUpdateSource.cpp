#include "screen/capture/DirectUpdateSource.h"

DWORD CQDMDirectUpdateSource::GetNextFrame(CQDMFrame& frame) {
    const auto update = _collector.TakeUpdates();
    if (!update.image || update.flags & (CQDMScreenUpdate::Failed | CQDMScreenUpdate::DisplayChanged))
        return QDMRebuild;
    frame = {update.changes.InScope(_scope), update.image, QDMToFrameFlags(update.flags)};
    const auto& info = update.image->GetImageInfo();
    if (!info.HasFormatOf(_format)) {
        _format = info;
        frame.changes = CQDMRegion_Win32(info.GetRect());
        frame.flags |= CQDMFrame::Recreated;
        if (info.IsPalettized()) frame.flags |= CQDMFrame::PaletteChanged;
    }
    if (frame.flags & CQDMFrame::PaletteChanged &&
        !update.image->SetPalette(QDMReadPalette(_scope.GetMonitor()))) {
        frame.flags &= ~DWORD{CQDMFrame::PaletteChanged};
    }
    return QDMSuccess;
}
