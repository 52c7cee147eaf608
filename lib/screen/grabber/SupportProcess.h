#pragma once

#include <array>

#include "screen/capture/IpcImageBuffer.h"
#include "screen/grabber/IQDMScreenGrabberImpl.h"
#include "screen/grabber/MagMessenger.h"
#include "winbase.h"

// Texts for the command line of the support process. Empty ones are left out.
using QDMSupportProcessArguments = std::array<std::wstring, 3>;

// The support process: a companion program that makes pictures without the hidden windows. After an error,
// don't use the object again: a late answer could belong to an earlier request.
class CQDMMagnifierWithSupportProc : private TQDMLogFacilityW<CQDMMagnifierWithSupportProc> {
public:
    // The program can't hide more windows.
    static constexpr std::size_t MaxExcludedWindows = 25;

    // Returns null when the program does not start. The area is in desktop coordinates.
    static std::unique_ptr<CQDMMagnifierWithSupportProc> Create(const CQDMRect& area,
                                                                const CQDMWindows& excluded,
                                                                const QDMSupportProcessArguments& arguments);
    ~CQDMMagnifierWithSupportProc();

    QDMGrabResult Capture(const CQDMIpcImageBuffer& image, const CQDMRect& rect);
    // All later pictures show only windows that exist now and are not excluded.
    bool SetFilter(const CQDMWindows& excluded);

private:
    // The memory that both processes share.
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
