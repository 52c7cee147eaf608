#pragma once

// Without a MACHINE_DIR, takes the machine of the ./run that is at work in this checkout: that holds a lock
// beside its folder. Says so when it is another one, if asked.
void chooseMachine(bool saysSo);
