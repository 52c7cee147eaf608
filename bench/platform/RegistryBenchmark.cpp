// Counts the registry reads in a second: without other processes, and while four processes write as fast as
// they can.

#include <benchmark/benchmark.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <string>
#include <vector>

#include "support/TestMachine.h"
#include "windows.h"

namespace {

constexpr auto path = L"SOFTWARE\\Benchmark\\Agent";

HKEY open(REGSAM access) {
    HKEY key = nullptr;
    RegCreateKeyExW(HKEY_LOCAL_MACHINE, path, 0, nullptr, REG_OPTION_NON_VOLATILE, access, nullptr, &key,
                    nullptr);
    return key;
}

void set(HKEY key, const std::wstring& name, DWORD number) {
    RegSetValueExW(key, name.c_str(), 0, REG_DWORD, reinterpret_cast<const BYTE*>(&number), sizeof(number));
}

// A simulated machine with this number of writing processes.
class Machine {
public:
    explicit Machine(int writers) {
        const HKEY key = open(KEY_SET_VALUE);
        set(key, L"Value", 1);
        RegCloseKey(key);
        for (int i = 0; i < writers; ++i) {
            const pid_t process = fork();
            if (process == 0) write(L"Writer" + std::to_wstring(i));
            _writers.push_back(process);
        }
    }
    ~Machine() {
        for (const auto process : _writers) {
            kill(process, SIGKILL);
            waitpid(process, nullptr, 0);
        }
    }

private:
    [[noreturn]] static void write(const std::wstring& name) {
        const HKEY key = open(KEY_SET_VALUE);
        for (DWORD number = 0;; ++number) set(key, name, number);
    }

    const TestMachine _machine;
    std::vector<pid_t> _writers;
};

void readValue(benchmark::State& state) {
    const Machine machine(static_cast<int>(state.range(0)));
    const HKEY key = open(KEY_QUERY_VALUE);
    for (auto _ : state) {
        DWORD number = 0;
        DWORD size = sizeof(number);
        if (RegQueryValueExW(key, L"Value", nullptr, nullptr, reinterpret_cast<BYTE*>(&number), &size) ||
            number != 1) {
            state.SkipWithError("a read failed");
        }
    }
    state.SetItemsProcessed(state.iterations());
    RegCloseKey(key);
}

// Opens the key, reads it and closes it, as the client's parameters do.
void openAndReadValue(benchmark::State& state) {
    const Machine machine(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        HKEY key = nullptr;
        DWORD number = 0;
        DWORD size = sizeof(number);
        if (RegOpenKeyExW(HKEY_LOCAL_MACHINE, path, 0, KEY_QUERY_VALUE, &key) ||
            RegQueryValueExW(key, L"Value", nullptr, nullptr, reinterpret_cast<BYTE*>(&number), &size)) {
            state.SkipWithError("a read failed");
        }
        RegCloseKey(key);
    }
    state.SetItemsProcessed(state.iterations());
}

void writeValue(benchmark::State& state) {
    const Machine machine(static_cast<int>(state.range(0)));
    const HKEY key = open(KEY_SET_VALUE);
    DWORD number = 0;
    for (auto _ : state) set(key, L"Value", ++number);
    state.SetItemsProcessed(state.iterations());
    RegCloseKey(key);
}

} // namespace

BENCHMARK(readValue)->ArgName("writers")->Arg(0)->Arg(4)->UseRealTime();
BENCHMARK(openAndReadValue)->ArgName("writers")->Arg(0)->Arg(4)->UseRealTime();
BENCHMARK(writeValue)->ArgName("writers")->Arg(0)->Arg(3)->UseRealTime();
