#pragma once

#include "screen/keyboard/KeyCodes.h"

// The numbers that the technician's page uses for the places of keys.
namespace transportkeys {

constexpr int none = -1;
constexpr int leftWindows = 99, leftAlt = 100, rightAlt = 102, rightWindows = 103;
constexpr int leftCtrl = 98, v = 85;
constexpr int scrollLock = 14, numLock = 112;

// Returns an invalid code for an unknown number.
QDMKeyCode keyCode(int transportKey);

} // namespace transportkeys
