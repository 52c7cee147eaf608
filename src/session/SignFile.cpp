#include "session/SignFile.h"

#include <algorithm>
#include <chrono>

#include "common/OwnFile.h"
#include "sysinfoapi.h"
#include "system/AgentPrograms.h"

namespace solvane::service {

using Clock = std::filesystem::file_time_type::clock;

std::uint64_t SignFile::tick() const {
    std::error_code isMissing;
    const auto sign = std::filesystem::last_write_time(_path, isMissing);
    if (isMissing) return 0;
    const auto age = std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - sign).count();
    const auto now = GetTickCount64();
    return now - std::min<std::uint64_t>(std::max<std::int64_t>(age, 0), now);
}

bool SignFile::isYoungerThan(std::chrono::milliseconds age) const {
    const auto sign = tick();
    return sign != 0 && std::chrono::milliseconds(GetTickCount64() - sign) < age;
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
