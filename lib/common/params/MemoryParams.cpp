#include "common/params/MemoryParams.h"

namespace common {

std::string MemoryParams::getValue(const std::string& key, const std::string& defaultValue) const {
    const auto found = _values.find(key);
    return found == _values.end() ? defaultValue : found->second;
}

bool MemoryParams::setValue(const std::string& key, const std::string& value, bool) {
    _values[key] = value;
    return true;
}

bool MemoryParams::hasValue(const std::string& key) const {
    return _values.count(key) != 0;
}

bool MemoryParams::removeValue(const std::string& key) {
    _values.erase(key);
    return true;
}

std::set<std::string> MemoryParams::keys() const {
    std::set<std::string> keys;
    for (const auto& [key, value] : _values) keys.insert(key);
    return keys;
}

} // namespace common
