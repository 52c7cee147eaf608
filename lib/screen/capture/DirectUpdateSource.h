#pragma once

#include "screen/capture/IQDMScreen.h"
#include "screen/capture/ImageInfo.h"
#include "screen/capture/UpdateCollector.h"

// For one monitor as it is: hands out the pictures of a provider that brings them along.
class CQDMDirectUpdateSource final : public IQDMScreenFrameSource {
public:
    // Both have to outlive it.
    CQDMDirectUpdateSource(IQDMScreenUpdateCollector& collector, const CQDMCaptureScope& scope)
        : _collector(collector), _scope(scope) {}

    // IQDMScreenFrameSource
    DWORD GetNextFrame(CQDMFrame& frame) override;
    DWORD ReleaseFrame() override { return QDMSuccess; }

private:
    IQDMScreenUpdateCollector& _collector;
    const CQDMCaptureScope& _scope;
    // Of the last picture.
    CQDMImageInfo _format;
};
