#pragma once

#include <cstdint>

#include "common/params/IParams.h"

namespace solvane::unattended {

// A time from the parameters. Nothing, zero and what is no number all mean the default: without a pause, a
// task would keep the processor and the servers busy.
inline std::int64_t periodFrom(const common::IParams& params, const char* key, std::int32_t defaultValue) {
    const auto period = params.getInt(key, defaultValue);
    return period > 0 ? period : defaultValue;
}

} // namespace solvane::unattended
