#pragma once

#include <string>

#include "text/json/Json.h"

namespace persistence {

// Reads a message. The log only gets the length of a text that is no JSON.
bool parseJson(const std::string& json, rapidjson::Document& document);

} // namespace persistence
