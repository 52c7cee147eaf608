#pragma once

#include <array>

#include "screen/capture/IpcImageBuffer.h"
#include "screen/grabber/IQDMScreenGrabberImpl.h"
#include "screen/grabber/MagMessenger.h"
#include "winbase.h"

// For the companion program to make of them what it likes. An empty one is none.
using QDMSupportProcessArguments = std::array<std::wstring, 3>;

// A companion program that makes pictures without the hidden windows. Whoever gets an error from it has to do
// without it: it may not have heard, and would then answer the wrong question.
class CQDMMagnifierWithSupportProc : private TQDMLogFacilityW<CQDMMagnifierWithSupportProc> {
public:
    // More can't be hidden.
    static constexpr std::size_t MaxExcludedWindows = 25;

    // Null when it does not start. The area is on the desktop.
    static std::unique_ptr<CQDMMagnifierWithSupportProc> Create(const CQDMRect& area,
                                                                const CQDMWindows& excluded,
                                                                const QDMSupportProcessArguments& arguments);
    ~CQDMMagnifierWithSupportProc();

    QDMGrabResult Capture(const CQDMIpcImageBuffer& image, const CQDMRect& rect);
    // From now on pictures show no window that was not there when this was called.
    bool SetFilter(const CQDMWindows& excluded);

private:
    // What both processes see.
    struct ControlBlock;

    CQDMMagnifierWithSupportProc();

    bool start(const QDMSupportProcessArguments& arguments);
    void stop();
    bool setExcludedWindows(const CQDMWindows& windows);

    std::string _id;
    CQDMIPCSharedMemory _memory;
    ControlBlock* _block = nullptr;
    CQDMMagMessenger _messenger;
    PROCESS_INFORMATION _process{};
};
