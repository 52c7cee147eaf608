#pragma once

// Locales.
// Real: from the environment. Locales in languages that the client does not support have no number.

#include "windef.h"

using LCID = DWORD;

constexpr int LOCALE_NAME_MAX_LENGTH = 85;
// Also accepts a language without a region, such as "de".
constexpr DWORD LOCALE_ALLOW_NEUTRAL_NAMES = 0x08000000;
constexpr LCID LOCALE_CUSTOM_UNSPECIFIED = 0x1000;

LCID GetThreadLocale();
// Returns the length of the name with its final zero, or 0.
int LCIDToLocaleName(LCID locale, LPWSTR name, int size, DWORD flags);

constexpr LCID LOCALE_USER_DEFAULT = 0x0400;
// The name of the country, in its own language.
constexpr DWORD LOCALE_SCOUNTRY = 6;
// Only supports these two values. Returns the length with the final zero. Without a buffer, returns the
// needed length. 0 means failure.
int GetLocaleInfoW(LCID locale, DWORD what, LPWSTR text, int size);
