#pragma once

#include <cstdio>
#include <string>

#include <benchmark/benchmark.h>

#include "support/Activity.h"

// Measures the client's processes while nothing happens, or only those of one program.
inline void reportRest(benchmark::State& state, std::chrono::seconds duration,
                       const std::string& program = {}) {
    for (auto _ : state) {
        const auto activity = watchActivity(duration);
        const auto share = activity.total(program);
        state.counters["wake_ups_per_second"] = share.wakeUps;
        state.counters["core_percent"] = share.corePercent;
        std::fputs(activity.description().c_str(), stderr);
    }
}
