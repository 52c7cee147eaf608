#pragma once

struct IWbemLocator;

namespace platform {

// The caller releases the result.
IWbemLocator* makeWmiLocator();

} // namespace platform
