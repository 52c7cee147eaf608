#include "screen/capture/DibSection.h"

#include "screen/grabber/IQDMScreenGrabberImpl.h"
#include "screen/runtime/Results.h"

std::unique_ptr<CQDMDIBSection> CQDMDIBSection::Create(HDC device, std::uint32_t width, std::uint32_t height,
                                                       std::uint32_t bitsPerPixel) {
    const auto fail = [](const char* what, HDC context) {
        QDMLog(QDMLogLevel::Error, "ScrSrv", "DIBSection", "%s for device context: %p!", what, context);
        return nullptr;
    };
    if (bitsPerPixel == 0) return fail("Error! Invalid color depth to create DIB section", device);
    const HDC memory = CreateCompatibleDC(device);
    if (!memory) return fail("Failed to create compatible DC", device);

    const auto info = CQDMImageInfo::Make(width, height, bitsPerPixel, false);
    BITMAPINFO about{{sizeof(BITMAPINFOHEADER), static_cast<LONG>(width), static_cast<LONG>(height), 1,
                      static_cast<WORD>(bitsPerPixel), BI_RGB}};
    void* bits = nullptr;
    const HANDLE bitmap =
        info.IsValid() ? CreateDIBSection(memory, &about, DIB_RGB_COLORS, &bits, nullptr, 0) : nullptr;
    if (!bitmap) {
        DeleteDC(memory);
        return fail(info.IsValid() ? "Failed to create DIB section" : "Failed to fill bitmap info", memory);
    }
    std::unique_ptr<CQDMDIBSection> section(
        new CQDMDIBSection(info, static_cast<std::uint8_t*>(bits), memory, bitmap));
    if (info.IsPalettized()) section->SetPalette(QDMReadPalette(device));
    return section;
}

CQDMDIBSection::CQDMDIBSection(const CQDMImageInfo& info, std::uint8_t* bits, HDC memory, HANDLE bitmap)
    : CQDMImageBuffer(info),
      TQDMLogFacilityW("DIBSection"),
      _bits(bits),
      _memory(memory),
      _bitmap(bitmap),
      _former(SelectObject(memory, bitmap)) {}

CQDMDIBSection::~CQDMDIBSection() {
    SelectObject(_memory, _former);
    DeleteDC(_memory);
    DeleteObject(_bitmap);
}

QDMGrabResult CQDMDIBSection::AcceptGrab(IQDMScreenGrabberImpl& grabber, const CQDMRect& rect) {
    return grabber.GrabToDibSection(*this, rect);
}

bool CQDMDIBSection::Blit(HDC device, const CQDMRect& rect, POINT offset, DWORD operation) {
    if (BitBlt(_memory, rect.left, rect.top, rect.Width(), rect.Height(), device, rect.left + offset.x,
               rect.top + offset.y, operation)) {
        return true;
    }
    const auto now = std::chrono::steady_clock::now();
    if (now >= _nextReport) {
        _nextReport = now + std::chrono::seconds(1);
        Log(QDMLogLevel::Error, "BitBlt failed. Error message: %s.", QDMGetLastErrorText().c_str());
    }
    return false;
}
