#pragma once

#include <string>

#include "common/params/IParams.h"
#include "windows.h"

// How the client becomes a Windows service, and how its installation is taken back.
namespace common::util {

// Has the process checker register itself, as administrator, and waits for it: its exit code, a system error
// code when it could not be started (ERROR_CANCELLED when the user declined), -1 when it takes longer than 30
// seconds. 0 is registered, ERROR_ALREADY_EXISTS running already.
int runProcessCheckerToRegisterItselfAsService(const IParams& params);

// Starts the removal of the package that the client came in, if it came in one.
void removePackage(const IParams& params);

} // namespace common::util
