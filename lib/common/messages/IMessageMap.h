#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace common {

// The client's messages by number, in one language at a time.
class IMessageMap {
public:
    virtual ~IMessageMap() = default;

    // Reads the table that the program carries under this number and selects English.
    virtual bool load(int resource) = 0;
    // Takes the language itself for a region that has no texts of its own: "de-AT" gives German. False when
    // there is neither; then the texts are English.
    virtual bool setLanguage(const std::wstring& tag) = 0;

    // Empty for an unknown number. The text stays where it is until the next `load`.
    virtual const std::wstring& getText(std::uint32_t message) const = 0;
    // Puts the values into the places marked ${0}, ${1} and so on.
    virtual std::wstring formatV(std::uint32_t message, const std::vector<std::wstring>& values) const = 0;

    template <typename... Values>
    std::wstring format(std::uint32_t message, const Values&... values) const {
        return formatV(message, {std::wstring(values)...});
    }
};

} // namespace common
