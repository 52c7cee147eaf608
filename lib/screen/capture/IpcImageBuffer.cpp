#include "screen/capture/IpcImageBuffer.h"

#include "screen/grabber/IQDMScreenGrabberImpl.h"
#include "screen/runtime/Guid.h"

CQDMIpcImageBuffer::CQDMIpcImageBuffer(const CQDMImageInfo& info)
    : CQDMImageBuffer(info), _name(CQDMGuid::Create().ToText()) {}

std::unique_ptr<CQDMIpcImageBuffer> CQDMIpcImageBuffer::Create(const CQDMImageInfo& info) {
    std::unique_ptr<CQDMIpcImageBuffer> image(new CQDMIpcImageBuffer(info));
    const bool isReady = info.IsValid() && image->_memory.Create("shm" + image->_name, info.imageSize);
    return isReady ? std::move(image) : nullptr;
}

QDMGrabResult CQDMIpcImageBuffer::AcceptGrab(IQDMScreenGrabberImpl& grabber, const CQDMRect& rect) {
    return grabber.GrabToIpcBuffer(*this, rect);
}
