#include "common/params/ComputerParams.h"

namespace common {

std::string ComputerParams::getValue(const std::string& key, const std::string& defaultValue) const {
    const auto found = _values.find(key);
    return found == _values.end() ? defaultValue : found->second;
}

bool ComputerParams::setValue(const std::string& key, const std::string& value, bool) {
    _values[key] = value;
    return true;
}

bool ComputerParams::hasValue(const std::string& key) const {
    return _values.count(key) != 0;
}

bool ComputerParams::removeValue(const std::string&) {
    return false;
}

std::set<std::string> ComputerParams::keys() const {
    return {"HostId"};
}

} // namespace common
