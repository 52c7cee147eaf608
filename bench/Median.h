#pragma once

#include <algorithm>
#include <vector>

// 0 without values.
inline double median(std::vector<double> values) {
    std::sort(values.begin(), values.end());
    return values.empty() ? 0 : values[values.size() / 2];
}
