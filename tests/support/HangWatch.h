#pragma once

#include <sys/types.h>

// A test that has come to nothing new for as many seconds as TEST_PATIENCE says is told to say where it
// stands, and ends. Its keeper looks after it, so that no thread of ours is in its process.

// Before they part.
void prepareHangWatch();
// In the test.
void noteProgress();
// In the keeper, every now and then.
void lookForHang(pid_t test);
