#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace solvane::service {

// A secret that waits in memory: as UTF-16 with its terminator, protected for this process. Nothing is left
// of it when the object goes.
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

// Overwrites a secret before its memory is free for others.
void wipe(std::string& secret);
void wipe(std::wstring& secret);

} // namespace solvane::service
