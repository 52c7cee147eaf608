#include "common/params/Parameter.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <limits>

#include "common/params/Parameters.h"

namespace param {
namespace {

// Whatever stands behind a number is kept with it, and a file that gets too long is lost.
constexpr std::size_t longestNumber = 100;

bool isPlain(unsigned char character) {
    return character < 0x80 && (std::isalnum(character) || character == '-' || character == '_');
}

} // namespace

const std::vector<const Parameter*>& Parameter::all() {
    static const std::vector<const Parameter*> table{
#define ROW(Type, name, ...) &name,
#include "common/params/ParameterTable.inc"
#undef ROW
    };
    return table;
}

const Parameter* Parameter::find(std::string_view name) {
    const auto found =
        std::find_if(all().begin(), all().end(), [&](const Parameter* row) { return name == row->name; });
    return found == all().end() ? nullptr : *found;
}

bool Parameter::accepts(const std::string& value) const {
    switch (_type) {
        case Type::Flag:
        case Type::Number: {
            const auto number = numberIn(value);
            return value.size() <= longestNumber && number && *number >= _least && *number <= _most;
        }
        case Type::Name:
            return value.size() <= static_cast<std::size_t>(_most) &&
                   std::all_of(value.begin(), value.end(), isPlain);
        case Type::Text:
            break;
    }
    return value.size() <= static_cast<std::size_t>(_most);
}

std::optional<std::int32_t> Parameter::numberIn(const std::string& value) {
    using Limits = std::numeric_limits<std::int32_t>;
    char* end = nullptr;
    const long number = std::strtol(value.c_str(), &end, 10);
    if (end == value.c_str()) return std::nullopt;
    return static_cast<std::int32_t>(std::clamp<long>(number, Limits::min(), Limits::max()));
}

} // namespace param
