#pragma once

#include <initializer_list>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "common/params/IParams.h"
#include "text/IgnoreCase.h"

namespace common {

// The switches of a command line: `-regsvc -WorkFolder C:\x` gives regsvc=1 and workfolder=C:\x. Keys are
// kept in lower case and found in any. Values can be removed, never set.
class CommandLineParams final : public IParams {
public:
    // The first argument is the program.
    explicit CommandLineParams(const std::vector<std::string>& arguments);
    static std::unique_ptr<CommandLineParams> create(const std::vector<std::string>& arguments);
    // What a program can be told after the parameter's switch. Empty for a value that would be the next
    // switch: who may set the one could set all others by it.
    static std::string argumentFor(const param::Parameter& parameter, const IParams& params);
    // The part of a command line that tells a program those that have a value: ` -Lang "de"`.
    static std::wstring switchesFor(std::initializer_list<const param::Parameter*> told,
                                    const IParams& params);

    using IParams::getValue;
    using IParams::hasValue;
    using IParams::removeValue;
    using IParams::setValue;
    AccessLevel accessLevel() const override { return AccessLevel::RemoveOnly; }
    std::string getValue(const std::string& key, const std::string& defaultValue = {}) const override;
    bool setValue(const std::string& key, const std::string& value, bool persist = false) override;
    bool hasValue(const std::string& key) const override;
    bool removeValue(const std::string& key) override;
    std::set<std::string> keys() const override;

private:
    std::map<std::string, std::string, LessIgnoringCase> _values;
};

} // namespace common
