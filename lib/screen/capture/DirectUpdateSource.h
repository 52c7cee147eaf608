#pragma once

#include "screen/capture/IQDMScreen.h"
#include "screen/capture/ImageInfo.h"
#include "screen/capture/UpdateCollector.h"

// Hands out the pictures of a provider that delivers pixels. Only for one whole monitor.
class CQDMDirectUpdateSource final : public IQDMScreenFrameSource {
public:
    // Both must outlive this object.
    CQDMDirectUpdateSource(IQDMScreenUpdateCollector& collector, const CQDMCaptureScope& scope)
        : _collector(collector), _scope(scope) {}

    // IQDMScreenFrameSource
    DWORD GetNextFrame(CQDMFrame& frame) override;
    DWORD ReleaseFrame() override { return QDMSuccess; }

private:
    IQDMScreenUpdateCollector& _collector;
    const CQDMCaptureScope& _scope;
    // The format of the last picture.
    CQDMImageInfo _format;
};
