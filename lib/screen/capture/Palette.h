#pragma once

#include <cstdint>
#include <vector>

#include "wingdi.h"

struct CQDMMonitor;

// The colours of a picture whose pixels only have their numbers: blue is the lowest byte, the highest is 0.
using CQDMPalette = std::vector<std::uint32_t>;

// Of what has eight bits for a pixel; empty when it has colours of its own, or does not tell.
CQDMPalette QDMReadPalette(HDC device);
CQDMPalette QDMReadPalette(const CQDMMonitor& monitor);
