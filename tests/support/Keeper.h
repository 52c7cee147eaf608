#pragma once

// Continues the program in a new process. Another process, the keeper, ends all processes that the test has
// started, even when the test crashes or is killed. Does nothing in programs that the test starts.
void splitOff();
