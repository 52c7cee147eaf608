#pragma once

#include <string>

#include "guiddef.h"

// A unique number, for names that processes share.
struct CQDMGuid : GUID {
    CQDMGuid() : GUID{} {}
    static CQDMGuid Create();

    void Clear() { *this = {}; }
    bool IsNull() const { return *this == CQDMGuid(); }
    bool operator==(const CQDMGuid& other) const;
    // "01234567-89AB-CDEF-0123-456789ABCDEF"
    std::string ToText() const;
};
