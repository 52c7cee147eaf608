#include "session/EncryptedString.h"

#include <openssl/crypto.h>

#include <algorithm>
#include <cstring>

#include "common/logging/Logger.h"
#include "dpapi.h"
#include "text/Text.h"
#include "windows.h"

namespace solvane::service {

EncryptedString::EncryptedString(const std::string& text) {
    auto wide = text::toWide(text);
    auto units = text::toUtf16(wide);
    wipe(wide);
    const auto size = (units.size() + 1) * sizeof(char16_t);
    constexpr std::size_t block = CRYPTPROTECTMEMORY_BLOCK_SIZE;
    _bytes.resize((size + block - 1) / block * block);
    std::memcpy(_bytes.data(), units.data(), units.size() * sizeof(char16_t));
    OPENSSL_cleanse(units.data(), units.size() * sizeof(char16_t));
    if (!CryptProtectMemory(_bytes.data(), static_cast<DWORD>(_bytes.size()),
                            CRYPTPROTECTMEMORY_SAME_PROCESS))
        common::Logger("EncryptedString").error("Cannot encrypt string, error %d", GetLastError());
}

EncryptedString::~EncryptedString() {
    OPENSSL_cleanse(_bytes.data(), _bytes.size());
}

std::wstring EncryptedString::decrypt() const {
    auto bytes = _bytes;
    if (!CryptUnprotectMemory(bytes.data(), static_cast<DWORD>(bytes.size()),
                              CRYPTPROTECTMEMORY_SAME_PROCESS))
        common::Logger("EncryptedString").error("Cannot decrypt string, error %d", GetLastError());
    std::u16string units(bytes.size() / sizeof(char16_t), u'\0');
    std::memcpy(units.data(), bytes.data(), bytes.size());
    const auto end = std::min(units.find(u'\0'), units.size());
    auto text = text::fromUtf16(std::u16string_view(units).substr(0, end));
    OPENSSL_cleanse(bytes.data(), bytes.size());
    OPENSSL_cleanse(units.data(), units.size() * sizeof(char16_t));
    return text;
}

void wipe(std::string& secret) {
    OPENSSL_cleanse(secret.data(), secret.size());
    secret.clear();
}

void wipe(std::wstring& secret) {
    OPENSSL_cleanse(secret.data(), secret.size() * sizeof(wchar_t));
    secret.clear();
}

} // namespace solvane::service
