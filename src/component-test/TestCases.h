#pragma once

#include "system/ApplicationType.h"

// The bodies of the test cases. The framework runs each once for every innermost section, and the client's
// processes live on meanwhile: the sections are one story.
namespace componenttest {

void attendedStressTest();
void attendedSmokeTest();
void unattendedSmokeTest();
void customerAttendedSmokeTest();
void unattendedRegressionTest();
void unattendedWebsocketTest();
void unattendedStabilityTest();
void unattendedOfflineTest();

// Sections of a smoke test against a session that is under way.
void runBasicFlow(const helper::ApplicationType& sessionType);

} // namespace componenttest
