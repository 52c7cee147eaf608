#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace common {

// The client's messages by number, in one language at a time.
class IMessageMap {
public:
    virtual ~IMessageMap() = default;

    // Reads the program's table of this number, and selects English.
    virtual bool load(int resource) = 0;
    // Selects a language. For a region without own texts, it takes the language alone: "de-AT" gives German.
    // Returns false when there is neither, and selects English.
    virtual bool setLanguage(const std::wstring& tag) = 0;

    // The text of the message, or empty for an unknown number. It is valid until the next `load`.
    virtual const std::wstring& getText(std::uint32_t message) const = 0;
    // The text with the values in place of ${0}, ${1} and so on.
    virtual std::wstring formatV(std::uint32_t message, const std::vector<std::wstring>& values) const = 0;

    template <typename... Values>
    std::wstring format(std::uint32_t message, const Values&... values) const {
        return formatV(message, {std::wstring(values)...});
    }
};

} // namespace common
