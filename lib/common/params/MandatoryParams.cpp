#include "common/params/MandatoryParams.h"

#include <algorithm>
#include <iterator>

#include "common/params/JsonFileParams.h"

namespace common {
namespace {

constexpr std::string_view switchesOfOneStart[] = {
    "delsvc", "ParentProcessId", "Rebooted", "RegisteredProcess", "regsvc", "starterpid"};

// They are renewed, and looked for where that is done. A copy would only be one more place to keep them safe.
constexpr std::string_view tokens[] = {"CompanyToken", "DeviceToken"};

template <std::size_t size>
bool isOneOf(const std::string_view (&names)[size], const std::string& key) {
    return std::any_of(std::begin(names), std::end(names),
                       [&](std::string_view name) { return equalsIgnoringCase(name, key); });
}

bool isOfOneStart(const std::string& key) {
    return isOneOf(switchesOfOneStart, key);
}

} // namespace

MandatoryParams::MandatoryParams(const std::wstring& path) {
    const JsonFileParams file(path, AccessLevel::ReadOnly);
    for (const auto& key : file.keys()) {
        if (isOfOneStart(key)) continue;
        const auto& value = _values[key] = file.getValue(key);
        _inAnyCase.emplace(key, value);
    }
}

bool MandatoryParams::write(const IParams& params) {
    std::set<std::string> excluded;
    for (const auto& key : params.keys()) {
        if (isOfOneStart(key) || isOneOf(tokens, key)) excluded.insert(key);
    }
    return params.exportToJsonFile(fileName, excluded);
}

const std::string* MandatoryParams::find(const std::string& key) const {
    if (const auto exact = _values.find(key); exact != _values.end()) return &exact->second;
    const auto found = _inAnyCase.find(key);
    return found == _inAnyCase.end() ? nullptr : &found->second;
}

std::string MandatoryParams::getValue(const std::string& key, const std::string& defaultValue) const {
    const auto* const value = find(key);
    return value ? *value : defaultValue;
}

bool MandatoryParams::hasValue(const std::string& key) const {
    return find(key) != nullptr;
}

bool MandatoryParams::setValue(const std::string&, const std::string&, bool) {
    return false;
}
bool MandatoryParams::removeValue(const std::string&) {
    return false;
}

std::set<std::string> MandatoryParams::keys() const {
    std::set<std::string> keys;
    for (const auto& [key, value] : _values) keys.insert(key);
    return keys;
}

} // namespace common
