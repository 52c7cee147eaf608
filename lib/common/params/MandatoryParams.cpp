#include "common/params/MandatoryParams.h"

#include "common/params/JsonFileParams.h"
#include "text/IgnoreCase.h"

namespace common {

MandatoryParams::MandatoryParams(const std::wstring& path) {
    const JsonFileParams file(path, AccessLevel::ReadOnly);
    std::map<std::string, std::string, LessIgnoringCase> inAnyCase;
    for (const auto& key : file.keys()) inAnyCase.emplace(key, file.getValue(key));
    for (const auto* const row : param::Parameter::all()) {
        const auto found = inAnyCase.find(row->name);
        if (row->copied != param::Never && found != inAnyCase.end())
            _values[row->name] = file.getValue(row->name, found->second);
    }
}

bool MandatoryParams::write(const IParams& params, const std::wstring& path) {
    std::map<std::string, std::string> values;
    for (const auto* const row : param::Parameter::all()) {
        if (row->copied != param::Never && params.hasValue(*row)) values[row->name] = params.getValue(*row);
    }
    return JsonFileParams(path, AccessLevel::ReadWrite).setValues(values);
}

std::string MandatoryParams::getValue(const std::string& key, const std::string& defaultValue) const {
    const auto found = _values.find(key);
    return found == _values.end() ? defaultValue : found->second;
}

bool MandatoryParams::hasValue(const std::string& key) const {
    return _values.count(key) != 0;
}

bool MandatoryParams::setValue(const std::string&, const std::string&, bool) {
    return false;
}
bool MandatoryParams::removeValue(const std::string&) {
    return false;
}

std::set<std::string> MandatoryParams::keys() const {
    std::set<std::string> keys;
    for (const auto& [key, value] : _values) keys.insert(key);
    return keys;
}

} // namespace common
