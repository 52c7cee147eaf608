// Counts the reads in a second, with the four layers of parameters that a service process has.

#include <benchmark/benchmark.h>

#include "common/params/CommandLineParams.h"
#include "common/params/ComputerParams.h"
#include "common/params/JsonFileParams.h"
#include "common/params/Parameters.h"
#include "common/params/Params.h"
#include "support/TestMachine.h"
#include "text/Text.h"

namespace {

class ServiceParams {
public:
    ServiceParams() {
        auto file = openFile("params.json", common::IParams::AccessLevel::ReadWrite);
        file->setValues(keys(param::Title.name));
        openFile("mandatory.json", common::IParams::AccessLevel::ReadWrite)
            ->setValues(keys(param::GroupId.name));

        auto computer = std::make_unique<common::ComputerParams>();
        computer->setValue(param::HostId, "0123456789abcdef");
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
        for (int i = 0; i < 60; ++i) values["Of" + name + std::to_string(i)] = "value " + std::to_string(i);
        values[name] = "value";
        return values;
    }
    std::unique_ptr<common::JsonFileParams> openFile(const char* name,
                                                     common::IParams::AccessLevel level) const {
        return std::make_unique<common::JsonFileParams>(text::toWide((_machine.folder() / name).string()),
                                                        level);
    }

    const TestMachine _machine;
};

void readValue(benchmark::State& state, const param::Parameter& parameter) {
    const ServiceParams service;
    for (auto _ : state) benchmark::DoNotOptimize(service.params.getValue(parameter));
    state.SetItemsProcessed(state.iterations());
}

void readFlag(benchmark::State& state) {
    const ServiceParams service;
    for (auto _ : state) benchmark::DoNotOptimize(service.params.getBool(param::RegisteredProcess, false));
    state.SetItemsProcessed(state.iterations());
}

void writeValue(benchmark::State& state) {
    ServiceParams service;
    for (auto _ : state) service.params.setValue(param::Title, "another value");
    state.SetItemsProcessed(state.iterations());
}

} // namespace

BENCHMARK_CAPTURE(readValue, from_the_command_line, param::WorkFolder);
BENCHMARK_CAPTURE(readValue, from_the_parameter_file, param::Title);
BENCHMARK_CAPTURE(readValue, from_the_lowest_layer, param::GroupId);
BENCHMARK_CAPTURE(readValue, from_no_layer, param::PinCode);
BENCHMARK(readFlag);
BENCHMARK(writeValue);
