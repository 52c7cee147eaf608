#pragma once

// Goes on in a process of its own, and ends whatever that has started, however it ends: also when it crashes,
// and when the program itself is killed because its time is up. Does nothing in a program that such a process
// starts.
void splitOff();
