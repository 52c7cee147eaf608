#include "common/params/IParams.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <map>

#include "common/params/JsonFileParams.h"

namespace common {
namespace {

// Blanks in front and anything behind the number are ignored; text without a number is 0, and a number that
// is too large is the largest.
long numberIn(const std::string& text) {
    return std::strtol(text.c_str(), nullptr, 10);
}

// An empty value still counts as one, where the layer tells it from a missing one.
bool isMissing(const IParams& params, const std::string& key, const std::string& value) {
    return value.empty() && !params.hasValue(key);
}

} // namespace

std::string IParams::dump() const {
    std::string lines;
    for (const auto& key : keys()) lines += key + ": " + getValue(key) + "\n";
    return lines;
}

std::string IParams::maskedDump() const {
    std::string lines;
    for (const auto& key : keys()) lines += key + ": ***\n";
    return lines;
}

bool IParams::getBool(const std::string& key, bool defaultValue) const {
    const auto value = getValue(key);
    return isMissing(*this, key, value) ? defaultValue : numberIn(value) != 0;
}

std::int32_t IParams::getInt(const std::string& key, std::int32_t defaultValue) const {
    using Limits = std::numeric_limits<std::int32_t>;
    const auto value = getValue(key);
    if (isMissing(*this, key, value)) return defaultValue;
    return static_cast<std::int32_t>(std::clamp<long>(numberIn(value), Limits::min(), Limits::max()));
}

std::int32_t IParams::getLong(const std::string& key, std::int32_t defaultValue) const {
    return getInt(key, defaultValue);
}

bool IParams::setBool(const std::string& key, bool value) {
    return setValue(key, value ? "1" : "0");
}

bool IParams::exportToJsonFile(const std::wstring& path, const std::set<std::string>& excludedKeys) const {
    std::map<std::string, std::string> values;
    for (const auto& key : keys()) {
        if (excludedKeys.count(key) == 0) values.emplace(key, getValue(key));
    }
    return JsonFileParams(path, AccessLevel::ReadWrite).setValues(values);
}

void IParams::persistKeys(const std::set<std::string>& keys) {
    for (const auto& key : keys) {
        if (hasValue(key)) setValue(key, getValue(key));
    }
}

} // namespace common
