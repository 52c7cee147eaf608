// Reads a second with the four layers of a service process.

#include <benchmark/benchmark.h>

#include "common/params/CommandLineParams.h"
#include "common/params/ComputerParams.h"
#include "common/params/JsonFileParams.h"
#include "common/params/Params.h"
#include "support/TestMachine.h"
#include "text/Text.h"

namespace {

class ServiceParams {
public:
    ServiceParams() {
        auto file = openFile("params.json", common::IParams::AccessLevel::ReadWrite);
        file->setValues(keys("File"));
        openFile("mandatory.json", common::IParams::AccessLevel::ReadWrite)->setValues(keys("Mandatory"));

        auto computer = std::make_unique<common::ComputerParams>();
        computer->setValue("HostId", "0123456789abcdef");
        params.addLayer(
            common::CommandLineParams::create({"client", "-RegisteredProcess", "-WorkFolder", "/tmp"}), 4);
        params.addLayer(std::move(file), 2);
        params.addLayer(std::move(computer), 1);
        params.addLayer(openFile("mandatory.json", common::IParams::AccessLevel::ReadOnly), 0);
    }

    common::Params params;

private:
    static std::map<std::string, std::string> keys(const std::string& name) {
        std::map<std::string, std::string> values;
        for (int i = 0; i < 60; ++i) values[name + std::to_string(i)] = "value " + std::to_string(i);
        return values;
    }
    std::unique_ptr<common::JsonFileParams> openFile(const char* name,
                                                     common::IParams::AccessLevel level) const {
        return std::make_unique<common::JsonFileParams>(text::toWide((_machine.folder() / name).string()),
                                                        level);
    }

    const TestMachine _machine;
};

void readValue(benchmark::State& state, const std::string& key) {
    const ServiceParams service;
    for (auto _ : state) benchmark::DoNotOptimize(service.params.getValue(key));
    state.SetItemsProcessed(state.iterations());
}

void readFlag(benchmark::State& state) {
    const ServiceParams service;
    for (auto _ : state) benchmark::DoNotOptimize(service.params.getBool("RegisteredProcess", false));
    state.SetItemsProcessed(state.iterations());
}

void writeValue(benchmark::State& state) {
    ServiceParams service;
    for (auto _ : state) service.params.setValue("File7", "another value");
    state.SetItemsProcessed(state.iterations());
}

} // namespace

BENCHMARK_CAPTURE(readValue, from_the_command_line, "WorkFolder");
BENCHMARK_CAPTURE(readValue, from_the_parameter_file, "File42");
BENCHMARK_CAPTURE(readValue, from_the_lowest_layer, "Mandatory42");
BENCHMARK_CAPTURE(readValue, from_no_layer, "Missing");
BENCHMARK(readFlag);
BENCHMARK(writeValue);
