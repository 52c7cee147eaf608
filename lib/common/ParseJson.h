#pragma once

#include <string>

#include "text/json/Json.h"

namespace persistence {

// Reads a message: what is no JSON is reported in the log, by its length only.
bool parseJson(const std::string& json, rapidjson::Document& document);

} // namespace persistence
