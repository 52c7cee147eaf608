#pragma once

#include <string>

#include <rapidjson/document.h>

namespace persistence {

using JsonValue = rapidjson::Value;
using JsonAllocator = rapidjson::Document::AllocatorType;

// Reads strict JSON, which may come from anywhere: deeper nesting is refused, so that whoever walks the
// document may do it recursively. Gives null, or what is wrong with the text.
const char* readJson(const std::string& json, rapidjson::Document& document, int mostLevels = 1000);

// Compact, without blanks or line breaks.
std::string toJsonText(const JsonValue& value);

} // namespace persistence
