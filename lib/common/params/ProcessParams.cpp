#include "common/params/ProcessParams.h"

namespace common {

void ProcessParams::setHere(const std::string& key, const std::string& value) {
    const std::lock_guard guard(_mutex);
    _values[key] = value;
}

std::string ProcessParams::getValue(const std::string& key, const std::string& defaultValue) const {
    {
        const std::lock_guard guard(_mutex);
        if (const auto found = _values.find(key); found != _values.end()) return found->second;
    }
    return _params.getValue(key, defaultValue);
}

std::set<std::string> ProcessParams::keys() const {
    auto keys = _params.keys();
    const std::lock_guard guard(_mutex);
    for (const auto& [key, value] : _values) keys.insert(key);
    return keys;
}

} // namespace common
