#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace common {

// The texts of all languages. A text stands at its number; one that is not translated is empty.
struct MessageTable {
    struct Language {
        std::wstring tag;
        std::vector<std::wstring> texts;
    };

    std::vector<std::wstring> english;
    std::vector<Language> languages;
};

// Returns nothing when the packed table is damaged.
std::optional<MessageTable> unpackMessageTable(std::string_view packed);

} // namespace common
