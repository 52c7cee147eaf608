#pragma once

#include <string>

#include "common/params/IParams.h"
#include "windows.h"

// Makes the client a Windows service, and removes its package.
namespace common::util {

// Starts the process checker as administrator, to register itself as a service, and waits for it. Returns its
// exit code: 0 when it is registered, ERROR_ALREADY_EXISTS when it runs already. Returns a system error code
// when it could not be started, such as ERROR_CANCELLED when the user declined, and -1 after 30 seconds.
int runProcessCheckerToRegisterItselfAsService(const IParams& params);

// Starts the removal of the client's installer package, if there is one.
void removePackage(const IParams& params);

} // namespace common::util
