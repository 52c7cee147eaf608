#pragma once

#include <mutex>

#include "screen/capture/DirectUpdateSource.h"
#include "screen/capture/IQDMScreen.h"
#include "screen/capture/UpdateSource.h"
#include "screen/providers/ProviderManager.h"
#include "screen/runtime/ReaderWriterLock.h"

// Where screens are made and remembered.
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
    // All that is there while it runs. What was made last goes first.
    struct Capture {
        CQDMScreenUpdateCollector collector;
        QDMGrabber grabber;
        std::unique_ptr<CQDMProviderSubscription> subscription;
        // Null when it has to be made anew.
        std::unique_ptr<IQDMScreenFrameSource> source;
        // Then it only lives until there is the next one: they share what the system keeps for them.
        bool isSourceOutdated = false;
    };

    DWORD nextFrame(CQDMFrame& frame);
    bool buildSource();

    IQDMScreenOwner& _owner;
    const int _instanceNumber;
    const std::string _moduleName;
    CQDMScreenStat _statistics;
    const CQDMScreenGrabberFactory _grabbers;

    // Taken in this order, and each is free again before the next: by Start and Stop, which exclude each
    // other; for whether it runs; for everything else.
    std::recursive_mutex _startMutex;
    CQDMRWLock _runLock;
    std::recursive_mutex _frameMutex;

    bool _isRunning = false;
    std::unique_ptr<Capture> _capture;
    CQDMCaptureScope _scope{CQDMMonitor(), nullptr};
    bool _isFrameOut = false;
    bool _isDesktopFailureReported = false;
};
