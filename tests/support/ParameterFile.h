#pragma once

#include <filesystem>
#include <string>

#include "common/params/JsonFileParams.h"
#include "text/Text.h"

// What one of the client's parameter files holds under a name; empty without one.
inline std::string parameterIn(const std::filesystem::path& file, const std::string& name) {
    return common::JsonFileParams(text::toWide(file.string()), common::IParams::AccessLevel::ReadOnly)
        .getValue(name);
}
