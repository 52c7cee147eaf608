#pragma once

#include <atomic>
#include <future>
#include <thread>

#include "processthreadsapi.h"
#include "screen/runtime/Event.h"
#include "screen/runtime/Log.h"
#include "winuser.h"

// What the screen server and its support process say to each other: window messages between two threads, a
// request and its response each time. Asked by one thread at a time.
class CQDMMagMessenger : private TQDMLogFacilityW<CQDMMagMessenger> {
public:
    enum Request {
        // Answered as soon as the process is there, without being asked.
        GiveChildBirth,
        Capture,
        SetFilter,
        RequestCount,
    };

    CQDMMagMessenger();
    ~CQDMMagMessenger();
    CQDMMagMessenger(const CQDMMagMessenger&) = delete;
    CQDMMagMessenger& operator=(const CQDMMagMessenger&) = delete;

    // Where the process reports to.
    DWORD GetThreadId() const { return _threadId; }

    // Both wait for the response, as long as the process lives. False when none has come, or it says no, for
    // which there is a code.
    bool WaitForBirth(HANDLE process) { return wait(GiveChildBirth, process) == QDMSuccess; }
    DWORD Ask(Request request, WPARAM wParam, LPARAM lParam, HANDLE process);

    // Has a thread of the process end.
    static void SendExit(DWORD thread);

private:
    struct Answer {
        CQDMEvent event{false};
        std::atomic<DWORD> result = 0;
    };

    void run(std::promise<DWORD>& threadId);
    void handle(const MSG& message);
    DWORD wait(Request request, HANDLE process);

    UINT _requests[RequestCount];
    UINT _responses[RequestCount];
    Answer _answers[RequestCount];
    std::atomic<DWORD> _peer = 0;
    DWORD _threadId = 0;
    std::thread _thread;
};
