#pragma once

#include <filesystem>
#include <string>

#include "common/params/JsonFileParams.h"

// What one of the client's parameter files holds under a name; empty without one.
inline std::string parameterIn(const std::filesystem::path& file, const std::string& name) {
    return common::JsonFileParams(file, common::IParams::AccessLevel::ReadOnly).getValue(name);
}
