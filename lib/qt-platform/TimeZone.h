#pragma once

#include <string>

// What people here call their time when it isn't summer: "Mitteleuropäische Normalzeit". On any thread.
std::wstring getTimeZoneName();
