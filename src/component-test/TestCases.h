#pragma once

#include "system/ApplicationType.h"

// The functions of the test cases. The framework runs each one once for every innermost section. The client's
// processes go on running meanwhile, so each section continues where the last one has ended.
namespace componenttest {

void attendedStressTest();
void attendedSmokeTest();
void unattendedSmokeTest();
void customerAttendedSmokeTest();
void unattendedRegressionTest();
void unattendedWebsocketTest();
void unattendedStabilityTest();
void unattendedOfflineTest();

// The smoke test's sections for an open session.
void runBasicFlow(const helper::ApplicationType& sessionType);

} // namespace componenttest
