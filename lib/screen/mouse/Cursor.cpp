#include "screen/mouse/Cursor.h"

#include <cstdlib>
#include <tuple>

bool CQDMCursor::Capture() {
    CURSORINFO cursor{};
    cursor.cbSize = sizeof cursor;
    ICONINFO icon{};
    if (!GetCursorInfo(&cursor) || !GetIconInfo(cursor.hCursor, &icon)) return false;

    BITMAPINFO about{};
    auto& header = about.bmiHeader;
    header.biSize = sizeof header;
    bool isRead = GetDIBits(nullptr, icon.hbmColor, 0, 0, nullptr, &about, DIB_RGB_COLORS) != 0;
    if (isRead) {
        const auto rows = static_cast<UINT>(std::abs(header.biHeight));
        std::vector<std::uint8_t> read(std::size_t{4} * static_cast<std::uint32_t>(header.biWidth) * rows);
        header.biHeight = -static_cast<LONG>(rows);
        isRead = GetDIBits(nullptr, icon.hbmColor, 0, rows, read.data(), &about, DIB_RGB_COLORS) != 0;
        if (isRead) {
            isVisible = cursor.flags & CURSOR_SHOWING;
            hotspot = {static_cast<LONG>(icon.xHotspot), static_cast<LONG>(icon.yHotspot)};
            width = static_cast<std::uint32_t>(header.biWidth);
            height = rows;
            pixels = std::move(read);
        }
    }
    DeleteObject(icon.hbmColor);
    return isRead;
}

bool CQDMCursor::IsSame(const CQDMCursor& other) const {
    const auto toTuple = [](const CQDMCursor& cursor) {
        return std::tie(cursor.isVisible, cursor.hotspot.x, cursor.hotspot.y, cursor.width, cursor.height,
                        cursor.pixels);
    };
    return toTuple(*this) == toTuple(other);
}

POINT QDMGetCursorPosition() {
    POINT position;
    return GetCursorPos(&position) ? position : POINT{32000, 32000};
}
