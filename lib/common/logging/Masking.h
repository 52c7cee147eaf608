#pragma once

#include <string>
#include <string_view>

// Hides secrets from the log. A secret is marked as a JSON object {"sensitive": ...}, or by the name of its
// JSON member. Both are also found in JSON within JSON strings.
namespace common {

// Shown in place of a secret.
inline constexpr const char* maskedValue = "***";

// The message for the log: without backslashes, and with "***" for each sensitive object. The logger does
// this to every message.
void maskMessage(std::string& message);

// JSON text for the log: "***" for the values of members named "password", "pinCode", "sensitive", "text" and
// "url". It is still valid JSON.
std::string maskJson(std::string_view json);

// An address for the log: "***" for the user with the password, and for the query.
std::string maskUrl(std::string_view url);

} // namespace common
