#pragma once

#include "platform/machine/Services.h"

// Each active Windows service has a supervisor. This small process starts the service's program, waits for
// its end, and handles a failure as the recovery options say. No other part of the service manager runs
// permanently. All its data is in the machine's database, so a killed supervisor can be replaced: by the
// service itself, or by the next process that queries the services.
namespace platform {

// Starts a supervisor if the service needs one and has none.
void keepSupervised(const Service& service);
void keepServicesSupervised();

// The main function of a supervisor. Returns at once when the service already has another one.
void supervise(ServiceId service);

// Makes the calling process, which the supervisor has started, the process of the service. Returns when this
// fails or is not wanted any more.
void becomeService(ServiceId service, const ProcessKey& supervisor);

} // namespace platform
