#pragma once

#include <string>

namespace text {

// Whether a parameter with this name is a secret, such as DeviceToken, MonitoringApiKey, PinCode or Salt.
bool isSecret(const std::string& name);

} // namespace text
