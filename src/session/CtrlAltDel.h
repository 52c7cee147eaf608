#pragma once

#include <memory>

#include "common/params/IParams.h"
#include "session/ScreenCover.h"
#include "session/Worker.h"

namespace solvane::service {

// Has the system shown what it shows for Ctrl+Alt+Del, which no program can press: the tools program raises
// it, in the session that has the computer's screen or in this one, else the client's Windows service. True
// when it was the former. Blocks until that has ended.
bool injectCtrlAltDel(const common::IParams& params, bool isInActiveSession);

// Opens that page over the customer's desktop. Asked for again before it has gone, it comes once. Lives on
// the main thread.
class CtrlAltDelPage {
public:
    // The parameters must outlive the object.
    CtrlAltDelPage(const common::IParams& params, std::unique_ptr<common::ITaskQueue> queue)
        : _params(params), _worker(std::move(queue)) {}

    void open();

private:
    void waitForEnd();

    const common::IParams& _params;
    Worker _worker;
    ScreenCover _cover;
    bool _isOpen = false;
};

} // namespace solvane::service
