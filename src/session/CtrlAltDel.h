#pragma once

#include "common/params/IParams.h"
#include "common/tasks/ITaskScheduler.h"
#include "consent/TechnicianRights.h"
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
    // All must outlive the object.
    CtrlAltDelPage(const common::IParams& params, const consent::TechnicianRights& rights,
                   common::ITaskScheduler& scheduler)
        : _params(params), _rights(rights), _worker(scheduler.createTaskQueue("CtrlAltDel")) {}

    void open();

private:
    void waitForEnd();

    const common::IParams& _params;
    const consent::TechnicianRights& _rights;
    Worker _worker;
    ScreenCover _cover;
    bool _isOpen = false;
};

} // namespace solvane::service
