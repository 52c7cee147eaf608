#include "text/Secrets.h"

#include <algorithm>
#include <iterator>

#include "text/IgnoreCase.h"

namespace text {

bool isSecret(const std::string& name) {
    constexpr const char* words[] = {"token",      "key",       "password", "pincode",
                                     "credential", "encrypted", "salt",     "secret"};
    const auto lowerName = common::toLowerAscii(name);
    return std::any_of(std::begin(words), std::end(words),
                       [&](const char* word) { return lowerName.find(word) != std::string::npos; });
}

} // namespace text
