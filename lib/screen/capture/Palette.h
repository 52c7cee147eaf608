#pragma once

#include <cstdint>
#include <vector>

#include "wingdi.h"

struct CQDMMonitor;

// The colours of a picture whose pixels are numbers of colours. In each entry, blue is the lowest byte and
// the highest byte is 0.
using CQDMPalette = std::vector<std::uint32_t>;

// Reads the palette of a device with 8 bits for each pixel. Empty for other devices and after a failure.
CQDMPalette QDMReadPalette(HDC device);
CQDMPalette QDMReadPalette(const CQDMMonitor& monitor);
