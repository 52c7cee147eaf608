#pragma once

struct IWbemLocator;

namespace platform {

// The caller releases it.
IWbemLocator* makeWmiLocator();

} // namespace platform
