#pragma once

#include <atomic>
#include <memory>

#include "system/ApplicationType.h"

namespace solvane::unattended {

// Starts the remover with an administrator's rights, for which the system asks the user, and waits for its
// end. Both take as long as they take, so a thread of their own does it.
class Uninstaller {
public:
    // Does nothing while one is under way.
    void start(helper::ApplicationType agent);

    // The thread can't be called back from the system's question. Whoever ends the process meanwhile has to
    // end it as it is.
    bool isUnderWay() const { return *_isUnderWay; }

private:
    const std::shared_ptr<std::atomic<bool>> _isUnderWay = std::make_shared<std::atomic<bool>>(false);
};

} // namespace solvane::unattended
