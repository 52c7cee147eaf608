#pragma once

#include <atomic>
#include <future>
#include <thread>

#include "processthreadsapi.h"
#include "screen/runtime/Event.h"
#include "screen/runtime/Log.h"
#include "winuser.h"

// Carries requests and responses between the screen server and its support process, as window messages
// between two threads. Used by one thread at a time.
class CQDMMagMessenger : private TQDMLogFacilityW<CQDMMagMessenger> {
public:
    enum Request {
        // The support process sends this response when it has started, without a request.
        GiveChildBirth,
        Capture,
        SetFilter,
        RequestCount,
    };

    CQDMMagMessenger();
    ~CQDMMagMessenger();
    CQDMMagMessenger(const CQDMMagMessenger&) = delete;
    CQDMMagMessenger& operator=(const CQDMMagMessenger&) = delete;

    // The thread to which the support process sends.
    DWORD GetThreadId() const { return _threadId; }

    // Both wait for the response while the process lives. They return an error when there is none, or when
    // the process reports one.
    bool WaitForBirth(HANDLE process) { return wait(GiveChildBirth, process) == QDMSuccess; }
    DWORD Ask(Request request, WPARAM wParam, LPARAM lParam, HANDLE process);

    // Asks a thread of the support process to end.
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
