#include "screen/grabber/MagMessenger.h"

#include <chrono>
#include <string>

#include "screen/runtime/Results.h"
#include "synchapi.h"

namespace {

constexpr auto patience = std::chrono::seconds(10);
// The interval for checking whether the process has ended.
constexpr DWORD lookMs = 50;

constexpr const char* names[] = {"MagMessageGiveChildBirth", "MagMessageCapture", "MagMessageSetFilter"};
static_assert(std::size(names) == CQDMMagMessenger::RequestCount);

constexpr char exitName[] = "MagMessageExit";
constexpr char windowClass[] = "MagMessenger";

} // namespace

CQDMMagMessenger::CQDMMagMessenger() : TQDMLogFacilityW("MagMessenger") {
    for (int i = 0; i < RequestCount; ++i) {
        const auto text = std::string("MagMessage") + names[i];
        _requests[i] = RegisterWindowMessageA(text.c_str());
        _responses[i] = RegisterWindowMessageA((text + "Response").c_str());
    }
    std::promise<DWORD> threadId;
    auto started = threadId.get_future();
    _thread = std::thread([&] { run(threadId); });
    _threadId = started.get();
}

CQDMMagMessenger::~CQDMMagMessenger() {
    SendExit(_threadId);
    _thread.join();
}

void CQDMMagMessenger::SendExit(DWORD thread) {
    PostThreadMessageW(thread, RegisterWindowMessageA(exitName), 0, 0);
}

void CQDMMagMessenger::run(std::promise<DWORD>& threadId) {
    // A thread needs a window to receive messages of other processes.
    WNDCLASSA type{};
    type.lpfnWndProc = DefWindowProcW;
    type.lpszClassName = windowClass;
    RegisterClassA(&type);
    const HWND window =
        CreateWindowExA(0, windowClass, windowClass, 0, 0, 0, 0, 0, nullptr, nullptr, nullptr, nullptr);
    const UINT exit = RegisterWindowMessageA(exitName);
    threadId.set_value(GetCurrentThreadId());
    MSG message;
    while (GetMessageW(&message, nullptr, 0, 0) > 0 && message.message != exit) {
        if (message.hwnd) {
            DispatchMessageW(&message);
        } else {
            handle(message);
        }
    }
    DestroyWindow(window);
}

void CQDMMagMessenger::handle(const MSG& message) {
    for (int i = 0; i < RequestCount; ++i) {
        if (message.message != _responses[i]) continue;
        auto result = static_cast<DWORD>(message.wParam);
        if (i == GiveChildBirth) {
            _peer = result;
            result = result != 0 ? QDMSuccess : QDMUnknownError;
        }
        _answers[i].result = result;
        _answers[i].event.Set();
    }
}

DWORD CQDMMagMessenger::Ask(Request request, WPARAM wParam, LPARAM lParam, HANDLE process) {
    _answers[request].event.Reset();
    if (!PostThreadMessageW(_peer, _requests[request], wParam, lParam)) {
        Log(QDMLogLevel::Warning, "Failed to send message, because nobody hears it!");
        return QDMUnknownError;
    }
    return wait(request, process);
}

DWORD CQDMMagMessenger::wait(Request request, HANDLE process) {
    auto& answer = _answers[request];
    const auto end = std::chrono::steady_clock::now() + patience;
    while (answer.event.Wait(lookMs) != QDMSuccess) {
        if (WaitForSingleObject(process, 0) == WAIT_OBJECT_0) {
            Log(QDMLogLevel::Warning, "The support process has ended instead of an answer to message: %s!",
                names[request]);
            return QDMUnknownError;
        }
        if (std::chrono::steady_clock::now() < end) continue;
        Log(QDMLogLevel::Warning, "Waiting for message: %s has timed out!", names[request]);
        return QDMTimeout;
    }
    return answer.result;
}
