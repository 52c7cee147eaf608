#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "system/ApplicationType.h"

namespace componenttest {

// Checks that processes which run for months don't grow. It compares their resources after each round of the
// same actions.
class Growth {
public:
    void clear() { _rounds.clear(); }
    void addRound();
    // Valid from the second round on.
    bool isNone() const;
    // Writes a line for each round to the log.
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
