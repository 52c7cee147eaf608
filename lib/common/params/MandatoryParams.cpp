#include "common/params/MandatoryParams.h"

#include "common/params/JsonFileParams.h"

namespace common {

MandatoryParams::MandatoryParams(const std::wstring& path) {
    const JsonFileParams file(path, AccessLevel::ReadOnly);
    MemoryParams inAnyCase;
    for (const auto& key : file.keys()) inAnyCase.setValue(key, file.getValue(key));
    for (const auto* const row : param::Parameter::all()) {
        if (row->copied != param::Never && inAnyCase.hasValue(row->name))
            setValue(*row, file.getValue(row->name, inAnyCase.getValue(row->name)));
    }
}

bool MandatoryParams::write(const IParams& params, const std::wstring& path) {
    std::map<std::string, std::string> values;
    for (const auto* const row : param::Parameter::all()) {
        if (row->copied != param::Never && params.hasValue(*row)) values[row->name] = params.getValue(*row);
    }
    return JsonFileParams(path, AccessLevel::ReadWrite).setValues(values);
}

} // namespace common
