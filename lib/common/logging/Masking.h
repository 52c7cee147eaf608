#pragma once

#include <string>
#include <string_view>

// What must not reach a log is marked in one of two ways: as a JSON object {"sensitive": ...}, or by the name
// of its JSON member. Both are found at any depth of JSON that lies inside JSON strings.
namespace common {

// Stands for a secret wherever text is shown.
inline constexpr const char* maskedValue = "***";

// A parameter is a secret when its name contains one of these, in upper or lower case: DeviceToken,
// MonitoringApiKey, PinCode, Encrypted and its Salt.
inline constexpr std::string_view secretParameterWords[] = {
    "token", "key", "password", "pincode", "credential", "encrypted", "salt", "secret",
};

// A message as the log keeps it: without backslashes, and with "***" in place of every sensitive object up to
// its closing brace. The logger does this to every message.
void maskMessage(std::string& message);

// JSON text as a log line may quote it: "***" in place of the values of all members named "password",
// "pinCode", "sensitive", "text" and "url". The rest, and the validity of the JSON, stay.
std::string maskJson(std::string_view json);

// An address as a log line may quote it: "***" stands for a user with his password, and for the query.
std::string maskUrl(std::string_view url);

} // namespace common
