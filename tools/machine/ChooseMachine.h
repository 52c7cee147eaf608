#pragma once

// Without MACHINE_DIR, chooses the machine of the ./run that is active in this checkout. It finds it by its
// lock file. With `saysSo`, prints a note about the choice.
void chooseMachine(bool saysSo);
