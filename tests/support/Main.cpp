// Runs the tests of a program.

#define CATCH_CONFIG_RUNNER
#include <catch2/catch.hpp>

#include "support/Keeper.h"

int main(int count, char* arguments[]) {
    // A debugger wants a single process.
    if (!Catch::isDebuggerActive()) splitOff();
    return Catch::Session().run(count, arguments);
}
