// Restarts the machine or ends a session for a program that is itself ended in the process.

#include <cstdio>
#include <cstdlib>
#include <exception>

#include "platform/machine/Restart.h"
#include "platform/machine/SessionChanges.h"

int main(int count, char** arguments) try {
    const bool isDone = count > 1
                            ? platform::signOut(static_cast<DWORD>(std::strtoul(arguments[1], nullptr, 10)))
                            : platform::restartMachine();
    return isDone ? 0 : 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
