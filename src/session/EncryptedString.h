#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace solvane::service {

// A secret in memory, encrypted for this process, as UTF-16 with its terminator. The destructor wipes it.
class EncryptedString {
public:
    // The caller wipes the text.
    explicit EncryptedString(const std::string& text);
    ~EncryptedString();
    EncryptedString(const EncryptedString&) = delete;
    EncryptedString& operator=(const EncryptedString&) = delete;

    // The caller wipes it after use.
    std::wstring decrypt() const;

private:
    std::vector<std::uint8_t> _bytes;
};

// Overwrites a secret before its memory is used again.
void wipe(std::string& secret);
void wipe(std::wstring& secret);

} // namespace solvane::service
