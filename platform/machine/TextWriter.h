#pragma once

#include <cwchar>
#include <string>

#include "windef.h"

namespace platform {

// Writes texts one after the other into a buffer of the caller.
class TextWriter {
public:
    explicit TextWriter(void* start) : _next(static_cast<wchar_t*>(start)) {}

    LPWSTR put(const std::wstring& text) {
        const auto start = _next;
        std::wmemcpy(start, text.c_str(), text.size() + 1);
        _next += text.size() + 1;
        return start;
    }
    static std::size_t sizeOf(const std::wstring& text) { return (text.size() + 1) * sizeof(wchar_t); }

private:
    wchar_t* _next;
};

} // namespace platform
