#pragma once

#include "screen/capture/Frame.h"
#include "screen/capture/ScreenStat.h"
#include "screen/display/CaptureScope.h"
#include "screen/runtime/Results.h"

class IQDMScreenFrameSource {
public:
    virtual ~IQDMScreenFrameSource() = default;
    // The picture stays as it is until it is released. Only one is out at a time.
    virtual DWORD GetNextFrame(CQDMFrame& frame) = 0;
    virtual DWORD ReleaseFrame() = 0;
};

// What learns of changes on the screen; a mask of them starts a screen.
enum QDMProvider : DWORD {
    QDMMirrorDriverProvider = 1,
    QDMHookProvider = 2,
    QDMWindowMsgProvider = 8,
    QDMAccessibilityHookProvider = 16,
    // None: the pictures are compared.
    QDMDiffPicker = 64,
    QDMMouseShapeProvider = 128,
    QDMMouseMovePollProvider = 256,
    QDMMouseHookProvider = 512,
    QDMPalettePollProvider = 1024,
    // Reports all of the screen each time.
    QDMFullscreenUpdatedProvider = 2048,
};

// Ways to get at the pixels.
enum class QDMGrabber : int { Automatic, BitBlt, Magnifier, Compositor = 4, MegaGrabber = 8 };

// One picture of the screen, over and over again. May be used on any thread.
class IQDMScreen : public IQDMScreenFrameSource {
public:
    // Takes providers out of the mask that the grabber makes superfluous.
    virtual DWORD Start(DWORD& providers, QDMGrabber grabber) = 0;
    virtual DWORD Stop() = 0;
    virtual bool IsRunning() = 0;
    virtual DWORD GetSubscribedProviders() = 0;
    virtual int GetInstanceNumber() const = 0;
    // Not while a frame is out.
    virtual DWORD SetCaptureScope(const CQDMCaptureScope& scope) = 0;
    virtual CQDMCaptureScope GetCaptureScope() = 0;
    virtual IQDMScreenStat& GetStat() = 0;
};
