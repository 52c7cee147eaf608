#include "screen/providers/SvhookWindowHelper.h"

#include <algorithm>
#include <string>
#include <vector>

#include "screen/runtime/Results.h"
#include "screen/runtime/Runtime.h"
#include "wtsapi32.h"

namespace {

struct HookMessage {
    UINT number;
    void (*tell)(IQDMSvhookMsgReceiver& receiver, LPARAM lParam);
};

UINT numberOf(const char* suffix) {
    return RegisterWindowMessageA((QDMGetCompanyNameA() + std::string(suffix)).c_str());
}

void tellWindow(IQDMSvhookMsgReceiver& receiver, LPARAM lParam) {
    CQDMRect rect;
    if (GetWindowRect(reinterpret_cast<HWND>(lParam), &rect) && !rect.IsEmpty()) receiver.OnWindowRect(rect);
}

const std::vector<HookMessage>& hookMessages() {
    using Receiver = IQDMSvhookMsgReceiver;
    static const std::vector<HookMessage> all = {
        {numberOf(".Hook.Rect.Hwnd"), tellWindow},
        {numberOf(".Hook.Fullscreen"), [](Receiver& receiver, LPARAM) { receiver.OnFullscreen(); }},
        {numberOf(".Hook.Mouse"), [](Receiver& receiver, LPARAM) { receiver.OnCursorChanged(); }},
        {numberOf(".Hook.MouseMove"), [](Receiver& receiver, LPARAM) { receiver.OnCursorMoved(); }},
        {numberOf(".Hook.Destroy"), [](Receiver& receiver, LPARAM) { receiver.OnHookDestroy(); }},
        {numberOf(".ReqSessionChange"),
         [](Receiver& receiver, LPARAM) { receiver.OnSessionChangeRequest(); }},
    };
    return all;
}

std::string describeSessionChange(WPARAM change, LPARAM session) {
    switch (change) {
        case WTS_SESSION_LOGON:
            return "Session Logon.";
        case WTS_SESSION_LOGOFF:
            return "Session Logoff.";
        case WTS_SESSION_LOCK:
            return "session " + std::to_string(session) + " lock.";
        case WTS_SESSION_UNLOCK:
            return "session " + std::to_string(session) + " unlock.";
        default:
            return "Session change. Message wParam: " + std::to_string(change) +
                   " lParam: " + std::to_string(session);
    }
}

} // namespace

bool CQDMSvhookWindowHelper::Start() {
    if (StartThread("CQDMSvhookWindowHelper")) return true;
    Log(QDMLogLevel::Error, "[#%u] CQDMSvhookWindowHelper::Start 3) [thread start failed]",
        GetCurrentThreadId());
    return false;
}

bool CQDMSvhookWindowHelper::StartWithHook(bool isDeferred) {
    _module.emplace();
    if (_module->InitDllHook() && Start() && _module->InitDllHwnd(_window, windowProc)) {
        _module->SetWmHookDeferralEnabled(isDeferred);
        return true;
    }
    Stop();
    return false;
}

void CQDMSvhookWindowHelper::Stop() {
    // The module calls the window's procedure, so it must end before the window.
    _module.reset();
    StopThread();
}

bool CQDMSvhookWindowHelper::OnThreadInit() {
    // Windows of both kinds can exist at the same time.
    const auto className = QDMGetCompanyName() + std::wstring(_module ? L"RCClassHook" : L"RCClass");
    const auto title = QDMGetCompanyName() + std::wstring(L" RC Notification Sink");
    WNDCLASSW windowClass{};
    windowClass.lpfnWndProc = windowProc;
    windowClass.lpszClassName = className.c_str();
    // Fails harmlessly when the class is already registered.
    RegisterClassW(&windowClass);
    // Only windows with a frame are told when the display changes.
    _window = CreateWindowExW(0, className.c_str(), title.c_str(), WS_CAPTION, 0, 0, 0, 0, nullptr, nullptr,
                              nullptr, nullptr);
    if (!_window) {
        Log(QDMLogLevel::Error, "Failed to create RC Notification window with name: %ls. Error message: %s",
            title.c_str(), QDMGetLastErrorText().c_str());
        return false;
    }
    SetWindowLongPtrW(_window, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));
    if (!WTSRegisterSessionNotification(_window, NOTIFY_FOR_ALL_SESSIONS)) {
        Log(QDMLogLevel::Error, "[#%u] Cannot register WTS Notification.", GetCurrentThreadId());
    }
    return true;
}

void CQDMSvhookWindowHelper::Run() {
    MSG message;
    while (GetMessageW(&message, nullptr, 0, 0) > 0) DispatchMessageW(&message);
    Log(QDMLogLevel::Debug, "[#%u] Notification Window Thread loop is over.", GetCurrentThreadId());
    DestroyWindow(_window);
}

void CQDMSvhookWindowHelper::RequestStop() {
    PostMessageW(_window, WM_QUIT, 0, 0);
}

LRESULT CQDMSvhookWindowHelper::windowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto* const self =
        reinterpret_cast<const CQDMSvhookWindowHelper*>(GetWindowLongPtrW(window, GWLP_USERDATA));
    if (!self || self->onHookMessage(message, lParam)) return 0;
    switch (message) {
        case WM_DISPLAYCHANGE:
            self->_receiver.OnDisplayChange();
            return 0;
        case WM_DWMCOMPOSITIONCHANGED:
            self->_receiver.OnCompositionChanged();
            return 0;
        case WM_WTSSESSION_CHANGE:
            self->Log(QDMLogLevel::Debug, " Detected WTS %s", describeSessionChange(wParam, lParam).c_str());
            return 0;
        case WM_CLOSE:
            // Nothing to do: the message is meant for visible windows.
            return 0;
        default:
            return DefWindowProcW(window, message, wParam, lParam);
    }
}

bool CQDMSvhookWindowHelper::onHookMessage(UINT message, LPARAM lParam) const {
    const auto& messages = hookMessages();
    const auto known = std::find_if(messages.begin(), messages.end(),
                                    [&](const HookMessage& each) { return each.number == message; });
    if (known == messages.end()) return false;
    known->tell(_receiver, lParam);
    return true;
}
