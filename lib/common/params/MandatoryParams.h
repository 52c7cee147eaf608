#pragma once

#include <map>

#include "common/params/IParams.h"
#include "text/IgnoreCase.h"

namespace common {

// "mandatory.json": what was known at the very first start in a work folder, and the last to be asked at
// every later one. Part of it came from a command line, whose keys are in lower case, so a key is found in
// any; the exact one counts first.
//
// Switches that tell how a single process was started have no place in it. Where an older file has them, they
// are not seen. Nor do the tokens that an agent is known by.
class MandatoryParams final : public IParams {
public:
    explicit MandatoryParams(const std::wstring& path = fileName);
    // Writes the file of the current work folder, once and for all.
    static bool write(const IParams& params);

    AccessLevel accessLevel() const override { return AccessLevel::ReadOnly; }
    std::string getValue(const std::string& key, const std::string& defaultValue = {}) const override;
    bool setValue(const std::string& key, const std::string& value, bool persist = false) override;
    bool hasValue(const std::string& key) const override;
    bool removeValue(const std::string& key) override;
    std::set<std::string> keys() const override;

private:
    static constexpr wchar_t fileName[] = L"mandatory.json";

    const std::string* find(const std::string& key) const;

    std::map<std::string, std::string> _values;
    std::map<std::string, std::string, LessIgnoringCase> _inAnyCase;
};

} // namespace common
