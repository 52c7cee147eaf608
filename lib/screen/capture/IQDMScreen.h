#pragma once

#include "screen/capture/Frame.h"
#include "screen/capture/ScreenStat.h"
#include "screen/display/CaptureScope.h"
#include "screen/runtime/Results.h"

class IQDMScreenFrameSource {
public:
    virtual ~IQDMScreenFrameSource() = default;
    // The picture does not change until it is released. Only one frame can be in use at a time.
    virtual DWORD GetNextFrame(CQDMFrame& frame) = 0;
    virtual DWORD ReleaseFrame() = 0;
};

// The sources that report changes on the screen. A screen is started with a mask of them.
enum QDMProvider : DWORD {
    QDMMirrorDriverProvider = 1,
    QDMHookProvider = 2,
    QDMWindowMsgProvider = 8,
    QDMAccessibilityHookProvider = 16,
    // No source reports changes: the pictures are compared.
    QDMDiffPicker = 64,
    QDMMouseShapeProvider = 128,
    QDMMouseMovePollProvider = 256,
    QDMMouseHookProvider = 512,
    QDMPalettePollProvider = 1024,
    // Always reports the whole screen as changed.
    QDMFullscreenUpdatedProvider = 2048,
};

// Ways to get the pixels of the screen.
enum class QDMGrabber : int { Automatic, BitBlt, Magnifier, Compositor = 4, MegaGrabber = 8 };

// Takes one picture of the screen after the other. Can be used on any thread.
class IQDMScreen : public IQDMScreenFrameSource {
public:
    // Removes the providers from the mask that the grabber does not need.
    virtual DWORD Start(DWORD& providers, QDMGrabber grabber) = 0;
    virtual DWORD Stop() = 0;
    virtual bool IsRunning() = 0;
    virtual DWORD GetSubscribedProviders() = 0;
    virtual int GetInstanceNumber() const = 0;
    // Don't call this while a frame is in use.
    virtual DWORD SetCaptureScope(const CQDMCaptureScope& scope) = 0;
    virtual CQDMCaptureScope GetCaptureScope() = 0;
    virtual IQDMScreenStat& GetStat() = 0;
};
