#include "component-test/Growth.h"

#include <cwchar>
#include <memory>

#include "common/logging/Logger.h"
#include "system/SessionProcesses.h"
#include "system/WmiHelper.h"

namespace componenttest {

void Growth::addRound() {
    WmiHelper computer(std::make_unique<common::Logger>("Growth"));
    if (!computer.initialize()) return;
    const auto all = computer.queryValues(
        L"Win32_Process", {L"ProcessId", L"PrivatePageCount", L"ThreadCount", L"HandleCount"});
    auto& round = _rounds.emplace_back();
    for (std::size_t i = 0; i < processes.size(); ++i) {
        const auto id =
            std::to_wstring(common::wts::FindProcessByName(helper::GetApplicationName(processes[i])));
        for (const auto& row : all) {
            const auto number = [&](std::size_t column) {
                return std::wcstoull(row[column].c_str(), nullptr, 10);
            };
            if (row.size() == 4 && row[0] == id) round[i] = {number(1) >> 20, number(2), number(3)};
        }
    }
}

// A small difference is no growth: a helper thread may exist only at the moment of the measurement.
bool Growth::isNone() const {
    constexpr std::uint64_t few = 5;
    if (_rounds.size() < 3) return false;
    for (std::size_t i = 0; i < processes.size(); ++i) {
        const auto &second = _rounds[1][i], &last = _rounds.back()[i];
        if (last.threads == 0 || last.megabytes > second.megabytes + few ||
            last.threads > second.threads + few || last.files > second.files + few)
            return false;
    }
    return true;
}

void Growth::logTable() const {
    common::Logger logger("Growth");
    logger.info("| round | agent: MB, threads, files | process checker: MB, threads, files |");
    for (std::size_t i = 0; i < _rounds.size(); ++i) {
        const auto& [agent, checker] = _rounds[i];
        logger.info("| %5zu | %9d %8d %6d | %19d %8d %6d |", i + 1, static_cast<int>(agent.megabytes),
                    static_cast<int>(agent.threads), static_cast<int>(agent.files),
                    static_cast<int>(checker.megabytes), static_cast<int>(checker.threads),
                    static_cast<int>(checker.files));
    }
}

} // namespace componenttest
