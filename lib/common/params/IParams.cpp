#include "common/params/IParams.h"

#include <mutex>

#include "common/logging/Logger.h"

namespace common {
namespace {

// Once for each: some are read all the time.
void reportRefusal(const param::Parameter& parameter) {
    static std::mutex mutex;
    static std::set<const param::Parameter*> reported;
    {
        const std::lock_guard guard(mutex);
        if (!reported.insert(&parameter).second) return;
    }
    Logger("Params").warning("The value of %s is none that it can have", parameter.name);
}

} // namespace

std::string IParams::getValue(const param::Parameter& parameter, const std::string& defaultValue) const {
    auto value = getValue(std::string(parameter.name), defaultValue);
    if (value.empty() || value == defaultValue || parameter.accepts(value)) return value;
    reportRefusal(parameter);
    return defaultValue;
}

bool IParams::getBool(const param::Flag& parameter, bool defaultValue) const {
    const auto value = getValue(parameter);
    return value.empty() ? defaultValue : param::Parameter::numberIn(value) != 0;
}

std::int32_t IParams::getInt(const param::Number& parameter, std::int32_t defaultValue) const {
    return param::Parameter::numberIn(getValue(parameter)).value_or(defaultValue);
}

std::string IParams::dump() const {
    std::string lines;
    for (const auto& key : keys()) lines += key + ": " + getValue(key) + "\n";
    return lines;
}

std::string IParams::maskedDump() const {
    std::string lines;
    for (const auto& key : keys()) lines += key + ": ***\n";
    return lines;
}

} // namespace common
