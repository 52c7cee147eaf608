#include "screen/capture/Palette.h"

#include <algorithm>

#include "screen/display/Monitor.h"

CQDMPalette QDMReadPalette(HDC device) {
    PALETTEENTRY entries[256];
    const auto count = GetSystemPaletteEntries(device, 0, static_cast<UINT>(std::size(entries)), entries);
    CQDMPalette palette(count);
    std::transform(entries, entries + count, palette.begin(), [](const PALETTEENTRY& entry) {
        return static_cast<std::uint32_t>(entry.peRed << 16 | entry.peGreen << 8 | entry.peBlue);
    });
    return palette;
}

CQDMPalette QDMReadPalette(const CQDMMonitor& monitor) {
    const HDC device =
        CreateDCW(L"DISPLAY", monitor.IsWholeDesktop() ? L"" : monitor.deviceName.c_str(), nullptr, nullptr);
    if (!device) return {};
    auto palette = QDMReadPalette(device);
    DeleteDC(device);
    return palette;
}
