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
    // Empty when the pixels are colours themselves.
    virtual const CQDMPalette& GetPalette() const = 0;
};

// A picture in memory. Each kind is filled in its own way.
class CQDMImageBuffer : public IQDMImageBuffer {
public:
    explicit CQDMImageBuffer(const CQDMImageInfo& info) : _info(info) {}

    // IQDMImageBuffer
    std::uint8_t* GetData() final { return GetBits(); }
    const CQDMImageInfo& GetImageInfo() const final { return _info; }
    const CQDMPalette& GetPalette() const final { return _palette; }

    // Has the grabber fill a part of it.
    virtual QDMGrabResult AcceptGrab(IQDMScreenGrabberImpl& grabber, const CQDMRect& rect) = 0;
    // What of the rectangle lies inside. False when that is nothing, or the other one has another format; the
    // order of the rows may differ.
    bool CopyFrom(IQDMImageBuffer& other, CQDMRect rect);
    // Makes it black.
    bool Clear(CQDMRect rect);
    // False when this one has no use for a palette.
    bool SetPalette(CQDMPalette palette);

protected:
    virtual std::uint8_t* GetBits() = 0;

private:
    const CQDMImageInfo _info;
    CQDMPalette _palette;
};

// In plain memory.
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
