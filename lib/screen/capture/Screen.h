#pragma once

#include <mutex>

#include "screen/capture/DirectUpdateSource.h"
#include "screen/capture/IQDMScreen.h"
#include "screen/capture/UpdateSource.h"
#include "screen/providers/ProviderManager.h"
#include "screen/runtime/ReaderWriterLock.h"

// Creates the screens and keeps a list of them.
class IQDMScreenOwner {
public:
    virtual CQDMProviderManager& GetProviderManager() = 0;
    virtual void RemoveScreen(IQDMScreen& screen) = 0;

protected:
    ~IQDMScreenOwner() = default;
};

class CQDMScreen final : public IQDMScreen, private TQDMLogFacilityW<CQDMScreen> {
public:
    CQDMScreen(IQDMScreenOwner& owner, int instanceNumber, QDMSupportProcessArguments supportArguments);
    ~CQDMScreen() override;

    // IQDMScreenFrameSource
    DWORD GetNextFrame(CQDMFrame& frame) override;
    DWORD ReleaseFrame() override;

    // IQDMScreen
    DWORD Start(DWORD& providers, QDMGrabber grabber) override;
    DWORD Stop() override;
    bool IsRunning() override;
    DWORD GetSubscribedProviders() override;
    int GetInstanceNumber() const override { return _instanceNumber; }
    DWORD SetCaptureScope(const CQDMCaptureScope& scope) override;
    CQDMCaptureScope GetCaptureScope() override;
    IQDMScreenStat& GetStat() override { return _statistics; }

private:
    // The parts of a running capture. They are destroyed in reverse order.
    struct Capture {
        CQDMScreenUpdateCollector collector;
        QDMGrabber grabber;
        std::unique_ptr<CQDMProviderSubscription> subscription;
        // Null when it must be made again.
        std::unique_ptr<IQDMScreenFrameSource> source;
        // An outdated source lives until its successor exists: both share resources of the system.
        bool isSourceOutdated = false;
    };

    DWORD nextFrame(CQDMFrame& frame);
    bool buildSource();

    IQDMScreenOwner& _owner;
    const int _instanceNumber;
    const std::string _moduleName;
    CQDMScreenStat _statistics;
    const CQDMScreenGrabberFactory _grabbers;

    // Lock these in this order. The first is for Start and Stop, the last for the running state, and the one
    // between them for everything else.
    std::recursive_mutex _startMutex;
    std::recursive_mutex _frameMutex;
    CQDMRWLock _runLock;

    bool _isRunning = false;
    std::unique_ptr<Capture> _capture;
    CQDMCaptureScope _scope{CQDMMonitor(), nullptr};
    bool _isFrameOut = false;
    bool _isDesktopFailureReported = false;
};
