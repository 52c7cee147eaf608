#pragma once

#include "screen/keyboard/KeyCodes.h"

// The numbers by which the technician's page names the places of keys, whatever is written on them.
namespace transportkeys {

constexpr int none = -1;
constexpr int leftWindows = 99, leftAlt = 100, rightAlt = 102, rightWindows = 103;
constexpr int leftCtrl = 98, v = 85;
constexpr int scrollLock = 14, numLock = 112;

// An invalid code for a number that no key has.
QDMKeyCode keyCode(int transportKey);

} // namespace transportkeys
