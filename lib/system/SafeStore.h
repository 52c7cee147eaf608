#pragma once

#include <map>

#include "system/ISafeStore.h"

namespace common {

// The operations of a protected store. Each call reads or writes the whole content, and nothing is kept in
// memory.
class SafeStore : public ISafeStore {
public:
    explicit SafeStore(AccessLevel accessLevel) : _accessLevel(accessLevel) {}

    // common::IParams
    AccessLevel accessLevel() const override { return _accessLevel; }
    std::string getValue(const std::string& key, const std::string& defaultValue = {}) const override;
    bool setValue(const std::string& key, const std::string& value, bool persist = false) override;
    bool hasValue(const std::string& key) const override;
    bool removeValue(const std::string& key) override;
    std::set<std::string> keys() const override;
    // Shows no values.
    std::string dump() const override { return maskedDump(); }

    // common::ISafeStore
    bool clear() override { return save({}); }

protected:
    using Content = std::map<std::string, std::string>;

    // Empty when this process can read nothing.
    virtual Content load() const = 0;
    // After a failure, the former content is still there.
    virtual bool save(const Content& content) = 0;

private:
    const AccessLevel _accessLevel;
};

} // namespace common
