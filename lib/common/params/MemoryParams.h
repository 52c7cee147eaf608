#pragma once

#include <map>

#include "common/params/IParams.h"
#include "text/IgnoreCase.h"

namespace common {

// A layer without a file. Keys are found in any letter case. Only the code that has made it can change it.
class MemoryParams : public IParams {
public:
    using IParams::getValue;
    using IParams::hasValue;
    using IParams::removeValue;
    using IParams::setValue;
    AccessLevel accessLevel() const override { return AccessLevel::ReadOnly; }
    std::string getValue(const std::string& key, const std::string& defaultValue = {}) const override;
    bool setValue(const std::string& key, const std::string& value, bool persist = false) override;
    bool hasValue(const std::string& key) const override;
    bool removeValue(const std::string& key) override;
    std::set<std::string> keys() const override;

private:
    std::map<std::string, std::string, LessIgnoringCase> _values;
};

} // namespace common
