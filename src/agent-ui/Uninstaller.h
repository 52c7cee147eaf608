#pragma once

#include <atomic>
#include <memory>

#include "system/ApplicationType.h"

namespace solvane::unattended {

// Starts the remover with an administrator's rights, for which Windows asks the user, and waits for its end.
// A thread of its own does both, since the user may take any time.
class Uninstaller {
public:
    // Does nothing while a removal is under way.
    void start(helper::ApplicationType agent);

    // While this is true, the process can only be ended by std::_Exit: the thread can't be stopped while it
    // waits for Windows' question.
    bool isUnderWay() const { return *_isUnderWay; }

private:
    const std::shared_ptr<std::atomic<bool>> _isUnderWay = std::make_shared<std::atomic<bool>>(false);
};

} // namespace solvane::unattended
