#pragma once

#include <sys/types.h>

// Ends a test that makes no progress for TEST_PATIENCE seconds, and prints where it hangs. The test's keeper
// checks this from outside, so the test needs no extra thread.

// Call this before the keeper and the test are separate processes.
void prepareHangWatch();
// Call this in the test after each step.
void noteProgress();
// Call this in the keeper from time to time.
void lookForHang(pid_t test);
