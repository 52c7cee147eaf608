#include "session/SystemData.h"

#include <catch2/catch.hpp>
#include <limits>

#include "text/json/JsonRecord.h"
#include "text/json/JsonVariant.h"

using namespace platform;
using namespace solvane::service::messagecomposer;

TEST_CASE("The servers find every report about the computer in its form") {
    SystemParameters memory;
    memory.memoryUsage = MemoryUsage{4, 3, 2, 1};

    SystemParameters whole;
    whole.operatingEnvironment = OperatingEnvironment{L"Windows 10 Pro x86 ",
                                                      L"10.0",
                                                      L"PC",
                                                      L"Model",
                                                      L"Maker",
                                                      {L"CPU", L"x86", 2'096'000'000, 8, 16, {"MMX"}},
                                                      L"1.2",
                                                      L"S1",
                                                      L"C:\\Windows",
                                                      L"C:\\Windows\\System32",
                                                      17'096'244'691'234'567};
    whole.user = UserInfo{L"example.org\\anna", {L"Users"}, L"Österreich", L"Zeit"};
    whole.memoryUsage = MemoryUsage{};
    whole.IPAddresses = {"10.0.0.7"};
    whole.macAddresses = {{{2, 0xFC, 0, 0, 0, 1}, L"eth0"}, {{}, L"lo"}};
    whole.runningApplications = {{L"\"Title\"\n", L"Class", 7, L"/bin/a"}};
    whole.processes = {{7, L"a", L"/bin/a", 5'000'000'000, 6}};
    whole.services = {{L"Backup", L"backup", ServiceType::SharedProcess, L"/bin/b", ServiceState::Stopped,
                       ServiceStartType::SystemStart},
                      {}};
    whole.startupApplications = {{L"Updater", L"", L"/bin/u /quiet", 3}};
    whole.installedApplications = {{L"a", L"Anna", "1.0", L"/", 1024}};
    whole.logicalDrives = {{L"Label", L"fixed", L"/./", L"", L"ext4", 10, 5}};
    whole.devices = std::vector{DeviceInfo{L"Card", L"Network"}};
    whole.defaultBrowser = BrowserInfo{L"Web", L"/bin/w", ""};
    whole.browsers.emplace();

    const std::pair<SystemData, const char*> reports[] = {
        {ProcessorUsage{23.7}, R"({"data":{"usage":23.7,"$":"ProcessorUsage"}})"},
        {ProcessorUsage{std::numeric_limits<double>::quiet_NaN()}, ""},
        {PerformanceInfos{}, R"({"data":{"performanceInfo":[],"$":"PerformanceInfos"}})"},
        {PerformanceInfos{{{L"a", 7, 150.5, 5, 6}}},
         R"({"data":{"performanceInfo":[{"name":"a","pid":7,"processorUsage":150.5,"physicalMemoryUsage":5,)"
         R"("virtualMemoryUsage":6}],"$":"PerformanceInfos"}})"},
        {PerformanceInfos{{{L"a", 7, 1, 5, 6}, {L"b", 8, std::numeric_limits<double>::infinity(), 5, 6}}},
         ""},
        {TrafficInfo{1, 2},
         R"({"data":{"bytesSentPerSecond":1,"bytesReceivedPerSecond":2,"$":"TrafficInfo"}})"},
        {memory, R"({"data":{"memoryUsage":{"totalPhysicalMemory":4,"freePhysicalMemory":3,)"
                 R"("totalVirtualMemory":2,"freeVirtualMemory":1},"$":"SystemParameters"}})"},
        {whole, R"({"data":{"operatingEnvironment":{"osName":"Windows 10 Pro x86 ",)"
                R"("osVersion":"10.0","computerName":"PC","systemModel":"Model",)"
                R"("systemManufacturer":"Maker","processor":{"name":"CPU","architecture":"x86",)"
                R"("clockFrequency":2096000000,"coreCount":8,"logicalProcessorCount":16,"features":["MMX"]},)"
                R"("biosVersion":"1.2","biosSerialNumber":"S1","windowsDirectory":"C:\\Windows",)"
                R"("systemDirectory":"C:\\Windows\\System32","lastBootTime":"2024-03-05T07:41:09"},)"
                R"("user":{"userName":"example.org\\anna","userGroups":["Users"],"locale":"Österreich",)"
                R"("timeZone":"Zeit"},"memoryUsage":{"totalPhysicalMemory":0,"freePhysicalMemory":0,)"
                R"("totalVirtualMemory":0,"freeVirtualMemory":0},"IPAddresses":["10.0.0.7"],)"
                R"("macAddresses":[{"address":"02fc00000001","description":"eth0"},)"
                R"({"address":"000000000000","description":"lo"}],)"
                R"("runningApplications":[{"windowTitle":"\"Title\"\n","className":"Class","pid":7,)"
                R"("location":"/bin/a"}],"processes":[{"pid":7,"fileName":"a","location":"/bin/a",)"
                R"("physicalMemoryUsage":5000000000,"virtualMemoryUsage":6}],)"
                R"("services":[{"displayName":"Backup","serviceName":"backup","serviceType":"SharedProcess",)"
                R"("serviceLocation":"/bin/b","currentState":"Stopped","startType":"SystemStart"},)"
                R"({"displayName":"","serviceName":"","serviceType":"Unknown","serviceLocation":"",)"
                R"("currentState":"Unknown","startType":"Unknown"}],)"
                R"("startupApplications":[{"name":"Updater","description":"","location":"/bin/u /quiet",)"
                R"("type":3}],"installedApplications":[{"name":"a","publisher":"Anna","version":"1.0",)"
                R"("location":"/","estimatedSize":1024}],"logicalDrives":[{"name":"Label","type":"fixed",)"
                R"("driveLetter":"/./","mountPoint":"","fileSystem":"ext4","totalSpace":10,"freeSpace":5}],)"
                R"("devices":[{"name":"Card","type":"Network"}],"defaultBrowser":{"name":"Web",)"
                R"("location":"/bin/w","version":""},"browsers":[],"$":"SystemParameters"}})"},
    };
    for (const auto& [report, json] : reports) CHECK(persistence::serializeUnder("data", report) == json);
}
