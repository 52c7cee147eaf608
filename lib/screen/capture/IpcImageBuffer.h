#pragma once

#include "screen/capture/ImageBuffer.h"
#include "screen/runtime/SharedMemory.h"

// A picture that another process can draw into, if it knows the name.
class CQDMIpcImageBuffer final : public CQDMImageBuffer {
public:
    // Null when there is no memory for it.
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
