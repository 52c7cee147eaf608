// Runs the benchmarks of a program.
#include <benchmark/benchmark.h>

#include "support/Keeper.h"

int main(int count, char* arguments[]) {
    splitOff();
    benchmark::Initialize(&count, arguments);
    if (benchmark::ReportUnrecognizedArguments(count, arguments)) return EXIT_FAILURE;
    benchmark::RunSpecifiedBenchmarks();
    benchmark::Shutdown();
}
