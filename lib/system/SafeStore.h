#pragma once

#include <map>

#include "system/ISafeStore.h"

namespace common {

// The parameter operations of a protected store, over content that is read and written whole. Nothing is kept
// in memory between two calls.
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
    // Shows no value either.
    std::string dump() const override { return maskedDump(); }

    // common::ISafeStore
    bool clear() override { return save({}); }

protected:
    using Content = std::map<std::string, std::string>;

    // Empty when there is nothing that this process can read.
    virtual Content load() const = 0;
    // On failure the former content stays.
    virtual bool save(const Content& content) = 0;

private:
    const AccessLevel _accessLevel;
};

} // namespace common
