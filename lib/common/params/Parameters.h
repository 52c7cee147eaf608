#pragma once

#include "common/params/Parameter.h"

// Each row of the table under its name: params.getInt(param::LogLevel, 3).
namespace param {

#define ROW(Type, name, ...) inline constexpr Type name{#name, __VA_ARGS__};
#include "common/params/ParameterTable.inc"
#undef ROW

} // namespace param
