#include "logger-process/CloseListener.h"

#include <QMetaObject>

#include <future>

#include "windows.h"

namespace loggerprocess {
namespace {

constexpr auto windowName = L"LoggerProcess";

void createHiddenWindow() {
    WNDCLASSW windowClass{};
    windowClass.lpfnWndProc = DefWindowProcW;
    windowClass.lpszClassName = windowName;
    RegisterClassW(&windowClass);
    CreateWindowExW(0, windowName, windowName, 0, 0, 0, 0, 0, nullptr, nullptr, nullptr, nullptr);
}

} // namespace

CloseListener::CloseListener(QObject& receiver, std::function<void()> onClose) {
    std::promise<DWORD> started;
    auto threadId = started.get_future();
    _thread = std::thread([&started, &receiver, onClose = std::move(onClose)] {
        createHiddenWindow();
        started.set_value(GetCurrentThreadId());
        for (MSG message; GetMessageW(&message, nullptr, 0, 0) > 0; DispatchMessageW(&message)) {
            if (message.message == WM_CLOSE) {
                QMetaObject::invokeMethod(&receiver, onClose, Qt::QueuedConnection);
            }
        }
    });
    _threadId = threadId.get();
}

CloseListener::~CloseListener() {
    PostThreadMessageW(_threadId, WM_QUIT, 0, 0);
    _thread.join();
}

} // namespace loggerprocess
