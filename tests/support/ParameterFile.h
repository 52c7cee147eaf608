#pragma once

#include <filesystem>
#include <string>

#include "common/params/JsonFileParams.h"

// Reads a value from a parameter file of the client. Returns an empty text without this value.
inline std::string parameterIn(const std::filesystem::path& file, const std::string& name) {
    return common::JsonFileParams(file, common::IParams::AccessLevel::ReadOnly).getValue(name);
}
