#include <openssl/rand.h>

#include <array>
#include <cstdint>
#include <optional>

#include "dpapi.h"
#include "platform/security/OpenSsl.h"
#include "platform/system/Errors.h"
#include "winerror.h"

namespace {

// Created at its first use. It exists only in this process.
const std::uint8_t* processKey() {
    using Key = std::array<std::uint8_t, 64>;
    static const auto key = []() -> std::optional<Key> {
        Key random;
        return RAND_bytes(random.data(), static_cast<int>(random.size())) == 1 ? std::optional(random)
                                                                               : std::nullopt;
    }();
    return key ? key->data() : nullptr;
}

BOOL convert(bool encrypt, void* data, DWORD size, DWORD flags) {
    if (size == 0 || size % CRYPTPROTECTMEMORY_BLOCK_SIZE != 0 || flags != CRYPTPROTECTMEMORY_SAME_PROCESS)
        return platform::succeeded(ERROR_INVALID_PARAMETER);
    constexpr std::array<std::uint8_t, 16> tweak{};
    const auto* const key = processKey();
    const platform::openssl::Cipher aes(EVP_CIPHER_CTX_new());
    auto* const bytes = static_cast<std::uint8_t*>(data);
    int written = 0;
    const bool isDone =
        key && aes && EVP_CipherInit_ex(aes.get(), EVP_aes_256_xts(), nullptr, key, tweak.data(), encrypt) &&
        EVP_CipherUpdate(aes.get(), bytes, &written, bytes, static_cast<int>(size));
    return platform::succeeded(isDone ? ERROR_SUCCESS : ERROR_GEN_FAILURE);
}

} // namespace

BOOL CryptProtectMemory(void* data, DWORD size, DWORD flags) {
    return convert(true, data, size, flags);
}

BOOL CryptUnprotectMemory(void* data, DWORD size, DWORD flags) {
    return convert(false, data, size, flags);
}
