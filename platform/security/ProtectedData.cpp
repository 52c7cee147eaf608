#include <algorithm>
#include <cstdlib>
#include <string>

#include "dpapi.h"
#include "platform/security/Sealing.h"
#include "platform/system/Errors.h"
#include "platform/system/Identity.h"
#include "winerror.h"

namespace {

using namespace platform;

// Stored together with the keys of the accounts.
constexpr auto machineKey = L"machine";

using Transform = std::optional<Bytes> (*)(const std::wstring& sid, std::string_view context,
                                           const Bytes& content);

bool convert(Transform transform, const std::wstring& keyName, const DATA_BLOB* data,
             const DATA_BLOB* entropy, DATA_BLOB* output, DWORD failure) {
    if (!data || !output) return succeeded(ERROR_INVALID_PARAMETER);
    // Separates this data from other data under the same key.
    std::string context = "data:";
    if (entropy) context.append(reinterpret_cast<const char*>(entropy->pbData), entropy->cbData);

    const auto result = transform(keyName, context, Bytes(data->pbData, data->pbData + data->cbData));
    if (!result) return succeeded(failure);
    // One more byte, since malloc may return null for a size of 0.
    auto* const memory = static_cast<BYTE*>(std::malloc(result->size() + 1));
    if (!memory) return succeeded(ERROR_NOT_ENOUGH_MEMORY);
    std::copy(result->begin(), result->end(), memory);
    *output = {static_cast<DWORD>(result->size()), memory};
    return true;
}

} // namespace

BOOL CryptProtectData(const DATA_BLOB* data, LPCWSTR, const DATA_BLOB* entropy, void*,
                      CRYPTPROTECT_PROMPTSTRUCT*, DWORD flags, DATA_BLOB* output) {
    const bool isForMachine = (flags & CRYPTPROTECT_LOCAL_MACHINE) != 0;
    return convert(seal, isForMachine ? machineKey : threadIdentity().sid, data, entropy, output,
                   ERROR_ACCESS_DENIED);
}

BOOL CryptUnprotectData(const DATA_BLOB* data, LPWSTR*, const DATA_BLOB* entropy, void*,
                        CRYPTPROTECT_PROMPTSTRUCT*, DWORD, DATA_BLOB* output) {
    return convert(unseal, threadIdentity().sid, data, entropy, output, ERROR_INVALID_DATA) ||
           convert(unseal, machineKey, data, entropy, output, ERROR_INVALID_DATA);
}
