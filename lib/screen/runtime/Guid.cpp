#include "screen/runtime/Guid.h"

#include <cstring>

#include "screen/runtime/Random.h"
#include "screen/text/Format.h"

CQDMGuid CQDMGuid::Create() {
    CQDMGuid guid;
    QDMGetRandomBytes(&guid, sizeof guid);
    // These bits mark a random GUID.
    guid.Data3 = static_cast<WORD>((guid.Data3 & 0x0FFF) | 0x4000);
    guid.Data4[0] = static_cast<BYTE>((guid.Data4[0] & 0x3F) | 0x80);
    return guid;
}

bool CQDMGuid::operator==(const CQDMGuid& other) const {
    static_assert(sizeof(GUID) == 16, "there is nothing between its parts");
    return std::memcmp(this, &other, sizeof other) == 0;
}

std::string CQDMGuid::ToText() const {
    char text[37];
    const auto& d = Data4;
    QDMFormatA(text, sizeof text, "%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X", Data1, Data2, Data3,
               d[0], d[1], d[2], d[3], d[4], d[5], d[6], d[7]);
    return text;
}
