// The part of the system that ends things for a program which is ended on the way: the machine, to start it
// again, or a session.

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
