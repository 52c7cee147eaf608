#pragma once

#include "screen/capture/ImageBuffer.h"
#include "screen/runtime/SharedMemory.h"

// A picture in shared memory. Another process that knows the name can draw into it.
class CQDMIpcImageBuffer final : public CQDMImageBuffer {
public:
    // Returns null when there is not enough memory.
    static std::unique_ptr<CQDMIpcImageBuffer> Create(const CQDMImageInfo& info);

    const std::string& GetName() const { return _name; }

    // CQDMImageBuffer
    QDMGrabResult AcceptGrab(IQDMScreenGrabberImpl& grabber, const CQDMRect& rect) override;

protected:
    std::uint8_t* GetBits() override { return static_cast<std::uint8_t*>(_memory.GetView()); }

private:
    explicit CQDMIpcImageBuffer(const CQDMImageInfo& info);

    const std::string _name;
    CQDMIPCSharedMemory _memory;
};
