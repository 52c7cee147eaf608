#include "common/params/IParams.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <map>

#include "common/params/JsonFileParams.h"

namespace common {
namespace {

bool isPlain(unsigned char character) {
    return character < 0x80 && (std::isalnum(character) || character == '-' || character == '_');
}

// Reads the number at the start of the text, or the nearest one that fits.
std::int32_t toNumber(const std::string& text) {
    return static_cast<std::int32_t>(
        std::clamp<long>(std::strtol(text.c_str(), nullptr, 10), param::smallest, param::largest));
}

} // namespace

std::string IParams::getValue(const param::Parameter& parameter, const std::string& defaultValue) const {
    auto value = getValue(std::string(parameter.name), defaultValue);
    const bool isRefused = parameter.isPlain && !std::all_of(value.begin(), value.end(), isPlain);
    return isRefused ? defaultValue : value;
}

bool IParams::getBool(const param::Flag& parameter, bool defaultValue) const {
    const auto value = getValue(parameter);
    return value.empty() ? defaultValue : toNumber(value) != 0;
}

std::int32_t IParams::getInt(const param::Number& parameter, std::int32_t defaultValue) const {
    const auto value = getValue(parameter);
    const auto number = toNumber(value);
    return value.empty() || number < parameter.least || number > parameter.most ? defaultValue : number;
}

bool IParams::exportToJsonFile(const std::filesystem::path& path,
                               const std::set<std::string>& excluded) const {
    std::map<std::string, std::string> values;
    for (const auto& key : keys())
        if (excluded.count(key) == 0) values[key] = getValue(key);
    return JsonFileParams(path, AccessLevel::ReadWrite).setValues(values);
}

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

} // namespace common
