#pragma once

#include <cstdlib>
#include <cstring>
#include <cwchar>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "windef.h"

namespace platform {

// Makes one block of memory with records and their texts, as the session functions return it. WTSFreeMemory
// releases the whole block. Each record comes with the text for its member `name`.
template <typename Record>
Record* packForCaller(const std::vector<std::pair<Record, std::wstring>>& records, LPWSTR Record::*name) {
    static_assert(std::is_trivially_copyable_v<Record> && alignof(Record) >= alignof(WCHAR));
    std::size_t size = 1;
    for (const auto& [record, text] : records) size += sizeof(record) + (text.size() + 1) * sizeof(WCHAR);
    auto* const packed = static_cast<Record*>(std::malloc(size));
    if (!packed) return nullptr;

    auto* texts = reinterpret_cast<LPWSTR>(packed + records.size());
    auto* next = packed;
    for (const auto& [record, text] : records) {
        *next = record;
        next->*name = std::wcscpy(texts, text.c_str());
        texts += text.size() + 1;
        ++next;
    }
    return packed;
}

} // namespace platform
