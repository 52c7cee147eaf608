#include "common/params/CommandLineParams.h"

#include "text/Quoting.h"
#include "text/Text.h"

namespace common {
namespace {

// A single dash is a value, and no switch.
bool isKey(const std::string& argument) {
    return argument.size() >= 2 && argument.front() == '-';
}

} // namespace

CommandLineParams::CommandLineParams(const std::vector<std::string>& arguments) {
    for (std::size_t i = 1; i < arguments.size(); ++i) {
        if (!isKey(arguments[i])) continue;
        const auto key = toLowerAscii(arguments[i].substr(1));
        const bool isValueNext = i + 1 < arguments.size() && !isKey(arguments[i + 1]);
        setValue(key, isValueNext ? arguments[++i] : "1");
    }
}

std::unique_ptr<CommandLineParams> CommandLineParams::create(const std::vector<std::string>& arguments) {
    return std::make_unique<CommandLineParams>(arguments);
}

std::string CommandLineParams::argumentFor(const param::Parameter& parameter, const IParams& params) {
    auto value = params.getValue(parameter);
    return isKey(value) ? std::string() : value;
}

std::wstring CommandLineParams::switchesFor(std::initializer_list<const param::Parameter*> told,
                                            const IParams& params) {
    std::wstring switches;
    for (const auto* const parameter : told) {
        const auto argument = argumentFor(*parameter, params);
        if (!argument.empty())
            switches += L" -" + text::toWide(parameter->name) + L' ' + text::quoted(text::toWide(argument));
    }
    return switches;
}

} // namespace common
