#pragma once

#include <memory>

#include "common/logging/ILogger.h"
#include "common/params/IParams.h"

namespace common {

// The texts of a key below HKEY_LOCAL_MACHINE, in the 64-bit registry. Each call reads or writes the
// registry.
class RegistryParams final : public IParams {
public:
    RegistryParams(const std::string& keyPath, std::unique_ptr<ILogger> logger, AccessLevel accessLevel);

    using IParams::getValue;
    using IParams::hasValue;
    using IParams::removeValue;
    using IParams::setValue;
    AccessLevel accessLevel() const override { return _accessLevel; }
    bool isRegistry() const override { return true; }
    std::string getValue(const std::string& key, const std::string& defaultValue = {}) const override;
    bool setValue(const std::string& key, const std::string& value, bool persist = false) override;
    bool hasValue(const std::string& key) const override;
    bool removeValue(const std::string& key) override;
    std::set<std::string> keys() const override;

private:
    const std::wstring _keyPath;
    const std::unique_ptr<ILogger> _logger;
    const AccessLevel _accessLevel;
};

} // namespace common
