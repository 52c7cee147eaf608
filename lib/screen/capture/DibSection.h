#pragma once

#include <chrono>

#include "screen/capture/ImageBuffer.h"
#include "screen/runtime/Log.h"

// A picture in memory that Windows can draw into.
class CQDMDIBSection final : public CQDMImageBuffer, private TQDMLogFacilityW<CQDMDIBSection> {
public:
    // Returns null when Windows can't make one for this device.
    static std::unique_ptr<CQDMDIBSection> Create(HDC device, std::uint32_t width, std::uint32_t height,
                                                  std::uint32_t bitsPerPixel);
    ~CQDMDIBSection() override;

    // CQDMImageBuffer
    QDMGrabResult AcceptGrab(IQDMScreenGrabberImpl& grabber, const CQDMRect& rect) override;

    // Copies the rectangle from the device to the same place in the picture. The offset is added to the place
    // in the device.
    bool Blit(HDC device, const CQDMRect& rect, POINT offset, DWORD operation);

protected:
    std::uint8_t* GetBits() override { return _bits; }

private:
    CQDMDIBSection(const CQDMImageInfo& info, std::uint8_t* bits, HDC memory, HANDLE bitmap);

    std::uint8_t* const _bits;
    const HDC _memory;
    const HANDLE _bitmap;
    const HANDLE _former;
    std::chrono::steady_clock::time_point _nextReport;
};
