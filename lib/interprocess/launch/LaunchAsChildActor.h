#pragma once

#include <memory>
#include <string>

#include "interprocess/launch/AbstractLaunchActor.h"
#include "system/SessionProcesses.h"

namespace interprocess {

// Starts the program as this process's user, in its session.
class LaunchAsChildActor final : public AbstractLaunchActor {
public:
    using AbstractLaunchActor::AbstractLaunchActor;
    ~LaunchAsChildActor() override;

    // ILaunchActor
    void kill() override {}
    std::string name() const override { return kind(); }

private:
    // AbstractLaunchActor
    bool launch(DWORD sessionId) override;
    void terminate() override;
    bool isRunning() const override;

    DWORD _process = common::wts::noProcess;
};

} // namespace interprocess
