#pragma once

#include <string>

#include "common/events/Delegate.h"
#include "system/ApplicationType.h"
#include "windows.h"

namespace interprocess {

class ILaunchActor;

class ILaunchActorDelegate {
public:
    virtual ~ILaunchActorDelegate() = default;

    virtual void onApplicationStopped(ILaunchActor& actor) = 0;
    virtual void onApplicationLaunched(ILaunchActor& actor) = 0;
    virtual void onApplicationRunning(ILaunchActor& actor) = 0;
};

// Keeps one program of the client running: it starts it, waits for its link, and starts it anew when the link
// is lost or never made.
class ILaunchActor : public common::Delegate<ILaunchActorDelegate> {
public:
    virtual void connected() = 0;
    virtual void disconnected() = 0;
    // Once a second, with the Windows session in which the program belongs.
    virtual void tick(DWORD sessionId) = 0;
    // The kind of the program, and where it runs: "AttendedUi-2".
    virtual std::string name() const = 0;
    virtual DWORD sessionId() const = 0;
    virtual helper::ApplicationType applicationType() const = 0;
};

} // namespace interprocess
