#pragma once

#include "platform/machine/Services.h"

// Each service that runs, or is to run again, has a supervisor: a small process that starts the real program,
// waits for its end and answers a failure as the recovery options say. There is no other part of the service
// manager that lives on: what it knows is in the machine's database, so that a supervisor which was killed is
// replaced, by the service itself or else by the next one who looks at the services.
namespace platform {

// Starts a supervisor if the service needs one and has none.
void keepSupervised(const Service& service);
void keepServicesSupervised();

// The life of a supervisor; returns at once when another one is there.
void supervise(ServiceId service);

// Turns the calling process, which the supervisor has started, into that of the service. Returns when that
// can't be done or is no longer wanted.
void becomeService(ServiceId service, const ProcessKey& supervisor);

} // namespace platform
