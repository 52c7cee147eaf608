#pragma once

#include <memory>

#include "screen/capture/ImageInfo.h"
#include "screen/capture/Palette.h"

class IQDMScreenGrabberImpl;
enum class QDMGrabResult : int;

class IQDMImageBuffer {
public:
    virtual ~IQDMImageBuffer() = default;
    virtual std::uint8_t* GetData() = 0;
    virtual const CQDMImageInfo& GetImageInfo() const = 0;
    // Empty when the pixels are colours, and not numbers of a palette.
    virtual const CQDMPalette& GetPalette() const = 0;
};

// A picture in memory. Each subclass is filled in its own way.
class CQDMImageBuffer : public IQDMImageBuffer {
public:
    explicit CQDMImageBuffer(const CQDMImageInfo& info) : _info(info) {}

    // IQDMImageBuffer
    std::uint8_t* GetData() final { return GetBits(); }
    const CQDMImageInfo& GetImageInfo() const final { return _info; }
    const CQDMPalette& GetPalette() const final { return _palette; }

    // Lets the grabber fill a part of the picture.
    virtual QDMGrabResult AcceptGrab(IQDMScreenGrabberImpl& grabber, const CQDMRect& rect) = 0;
    // Copies the part of the rectangle that is inside both pictures. Returns false when there is none, or
    // when the formats differ. The order of the rows may differ.
    bool CopyFrom(IQDMImageBuffer& other, CQDMRect rect);
    // Makes the part black.
    bool Clear(CQDMRect rect);
    // Returns false when the format has no palette.
    bool SetPalette(CQDMPalette palette);

protected:
    virtual std::uint8_t* GetBits() = 0;

private:
    const CQDMImageInfo _info;
    CQDMPalette _palette;
};

// A picture in normal memory.
class CQDMByteArrayImageBuffer final : public CQDMImageBuffer {
public:
    explicit CQDMByteArrayImageBuffer(const CQDMImageInfo& info)
        : CQDMImageBuffer(info), _bytes(new std::uint8_t[info.imageSize]()) {}

    // CQDMImageBuffer
    QDMGrabResult AcceptGrab(IQDMScreenGrabberImpl& grabber, const CQDMRect& rect) override;

protected:
    std::uint8_t* GetBits() override { return _bytes.get(); }

private:
    const std::unique_ptr<std::uint8_t[]> _bytes;
};
