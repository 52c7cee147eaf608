#pragma once

#include <functional>
#include <thread>

#include "windef.h"

class QObject;

namespace loggerprocess {

// Detects a request to close this process. Such a request is a message to the windows of a process, and this
// one has none. So this class keeps a hidden window, on a thread of its own: Qt's event loop does not handle
// these messages.
class CloseListener {
public:
    // `onClose` is called on the receiver's thread.
    CloseListener(QObject& receiver, std::function<void()> onClose);
    ~CloseListener();

private:
    DWORD _threadId = 0;
    std::thread _thread;
};

} // namespace loggerprocess
