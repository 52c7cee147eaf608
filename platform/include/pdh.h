#pragma once

// Performance counters of the computer, its processes and its network.
// Real, on /proc. They include the whole host.

#include "windef.h"

using PDH_HQUERY = void*;
using PDH_HCOUNTER = void*;
using PDH_STATUS = DWORD;

constexpr PDH_STATUS PDH_MORE_DATA = 0x800007D2;
constexpr PDH_STATUS PDH_CSTATUS_NO_COUNTER = 0xC0000BB9;

constexpr DWORD PDH_FMT_DOUBLE = 0x00000200;
constexpr DWORD PDH_FMT_LARGE = 0x00000400;

struct PDH_FMT_COUNTERVALUE {
    DWORD CStatus;
    union {
        double doubleValue;
        std::int64_t largeValue;
    };
};

struct PDH_FMT_COUNTERVALUE_ITEM_W {
    LPWSTR szName;
    PDH_FMT_COUNTERVALUE FmtValue;
};

// `source` must be null, which means the live system.
PDH_STATUS PdhOpenQueryW(LPCWSTR source, std::uintptr_t userData, PDH_HQUERY* query);
PDH_STATUS PdhCloseQuery(PDH_HQUERY query);
PDH_STATUS PdhAddEnglishCounterW(PDH_HQUERY query, LPCWSTR path, std::uintptr_t userData,
                                 PDH_HCOUNTER* counter);
// A rate is the average since the last collection.
PDH_STATUS PdhCollectQueryData(PDH_HQUERY query);
PDH_STATUS PdhGetFormattedCounterValue(PDH_HCOUNTER counter, DWORD format, DWORD* type,
                                       PDH_FMT_COUNTERVALUE* value);
// Writes an item for each instance, in the same order for all counters of a query. `size` is in bytes.
PDH_STATUS PdhGetFormattedCounterArrayW(PDH_HCOUNTER counter, DWORD format, DWORD* size, DWORD* count,
                                        PDH_FMT_COUNTERVALUE_ITEM_W* items);
