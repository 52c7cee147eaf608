#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "system/ApplicationType.h"

namespace componenttest {

// Whether the processes that run for months stay as small as they were: what each of them has after a round
// of the same things.
class Growth {
public:
    void clear() { _rounds.clear(); }
    void addRound();
    // From the second round on.
    bool isNone() const;
    // A line of the log for each round.
    void logTable() const;

private:
    static constexpr std::array processes = {helper::ApplicationType::Unattended,
                                             helper::ApplicationType::ProcessChecker};
    struct Figures {
        std::uint64_t megabytes = 0, threads = 0, files = 0;
    };
    using Round = std::array<Figures, processes.size()>;

    std::vector<Round> _rounds;
};

} // namespace componenttest
