#pragma once

// Locales.
// Real: taken from the environment. Locales in languages that the client does not speak have no identifier of
// their own.

#include "windef.h"

using LCID = DWORD;

constexpr int LOCALE_NAME_MAX_LENGTH = 85;
// Also names a language without a region, "de".
constexpr DWORD LOCALE_ALLOW_NEUTRAL_NAMES = 0x08000000;
constexpr LCID LOCALE_CUSTOM_UNSPECIFIED = 0x1000;

LCID GetThreadLocale();
// Gives the length of the name with its closing zero, or 0.
int LCIDToLocaleName(LCID locale, LPWSTR name, int size, DWORD flags);
