#include "session/SignFile.h"

#include <algorithm>
#include <chrono>

#include "common/OwnFile.h"
#include "sysinfoapi.h"
#include "system/AgentPrograms.h"

namespace solvane::service {

using namespace std::chrono_literals;
using Clock = std::filesystem::file_time_type::clock;

std::uint64_t SignFile::tick() const {
    const std::chrono::milliseconds now(GetTickCount64());
    return static_cast<std::uint64_t>((now - std::min(age(), now)).count());
}

std::chrono::milliseconds SignFile::age() const {
    std::error_code isMissing;
    const auto sign = std::filesystem::last_write_time(_path, isMissing);
    if (isMissing) return std::chrono::milliseconds::max();
    return std::max(std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - sign), 0ms);
}

void SignFile::set() const {
    common::appendToOwnFile(_path, {});
    std::error_code ignored;
    std::filesystem::last_write_time(_path, Clock::now(), ignored);
}

void SignFile::remove() const {
    std::error_code ignored;
    std::filesystem::remove(_path, ignored);
}

SignFile lastRefusal() {
    // No company has a dot in its name.
    return SignFile(common::util::agentsFolder() / ".refused");
}

} // namespace solvane::service
