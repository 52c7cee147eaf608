#pragma once

#include <memory>
#include <string>

#include "common/ScopedHandle.h"
#include "interprocess/launch/AbstractLaunchActor.h"

namespace interprocess {

// Starts the program as this process's user, in its session.
class LaunchAsChildActor final : public AbstractLaunchActor {
public:
    using AbstractLaunchActor::AbstractLaunchActor;
    ~LaunchAsChildActor() override;

    // ILaunchActor
    std::string name() const override { return kind(); }

private:
    // AbstractLaunchActor
    bool launch(DWORD sessionId) override;
    void terminate() override;
    bool isRunning() const override;

    // Kept open, so that no other program can get its number before it is ended.
    common::ScopedHandle _process;
};

} // namespace interprocess
