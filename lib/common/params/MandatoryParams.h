#pragma once

#include "common/params/MemoryParams.h"

namespace common {

// "mandatory.json": what was known at the very first start in a work folder, and the last to be asked at
// every later one. Where an older version has written more than the table says, that is not seen; and its
// keys from a command line are in lower case.
class MandatoryParams final : public MemoryParams {
public:
    explicit MandatoryParams(const std::wstring& path = fileName);
    // Writes what is known into the file. What it has of these keys gives way: an agent may be installed
    // anew.
    static bool write(const IParams& params, const std::wstring& path = fileName);

private:
    static constexpr wchar_t fileName[] = L"mandatory.json";
};

} // namespace common
