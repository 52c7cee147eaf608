#pragma once

#include <string>

#include <rapidjson/document.h>

namespace persistence {

using JsonValue = rapidjson::Value;
using JsonAllocator = rapidjson::Document::AllocatorType;

// Reads strict JSON. Refuses deep nesting, so that the document can be walked by recursion. Returns null, or
// a text that says what is wrong.
const char* readJson(const std::string& json, rapidjson::Document& document, int mostLevels = 1000);

// Writes compact JSON, without blanks or line breaks.
std::string toJsonText(const JsonValue& value);

} // namespace persistence
