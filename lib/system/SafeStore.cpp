#include "system/SafeStore.h"

#include <boost/assert.hpp>

namespace common {

std::string SafeStore::getValue(const std::string& key, const std::string& defaultValue) const {
    const auto content = load();
    const auto found = content.find(key);
    return found == content.end() ? defaultValue : found->second;
}

bool SafeStore::setValue(const std::string& key, const std::string& value, bool) {
    if (accessLevel() != AccessLevel::ReadWrite) {
        BOOST_ASSERT_MSG(false, "SafeStore value can't be modified in read-only mode");
        return false;
    }
    auto content = load();
    content[key] = value;
    return save(content);
}

bool SafeStore::hasValue(const std::string& key) const {
    return load().count(key) > 0;
}

bool SafeStore::removeValue(const std::string& key) {
    if (accessLevel() == AccessLevel::ReadOnly) {
        BOOST_ASSERT_MSG(false, "SafeStore value can't be removed in read-only mode");
        return false;
    }
    auto content = load();
    return content.erase(key) > 0 && save(content);
}

std::set<std::string> SafeStore::keys() const {
    std::set<std::string> keys;
    for (const auto& [key, value] : load()) keys.insert(key);
    return keys;
}

} // namespace common
