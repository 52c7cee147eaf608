#pragma once

#include <functional>
#include <thread>

#include "windef.h"

class QObject;

namespace loggerprocess {

// Hears that this process is asked to end: whoever asks sends its windows a message, and this one has none to
// show. It keeps a hidden one, on a thread of its own, since Qt's event loop knows nothing of such messages.
class CloseListener {
public:
    // The call is made on the receiver's thread.
    CloseListener(QObject& receiver, std::function<void()> onClose);
    ~CloseListener();

private:
    DWORD _threadId = 0;
    std::thread _thread;
};

} // namespace loggerprocess
