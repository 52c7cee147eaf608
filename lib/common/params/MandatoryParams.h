#pragma once

#include <map>

#include "common/params/IParams.h"

namespace common {

// "mandatory.json": what was known at the very first start in a work folder, and the last to be asked at
// every later one. Where an older version has written more than the table says, that is not seen; and its
// keys from a command line are in lower case.
class MandatoryParams final : public IParams {
public:
    explicit MandatoryParams(const std::wstring& path = fileName);
    // Writes what is known into the file. What it has of these keys gives way: an agent may be installed
    // anew.
    static bool write(const IParams& params, const std::wstring& path = fileName);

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
    static constexpr wchar_t fileName[] = L"mandatory.json";

    std::map<std::string, std::string> _values;
};

} // namespace common
