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

constexpr LCID LOCALE_USER_DEFAULT = 0x0400;
// The country, in its user's language.
constexpr DWORD LOCALE_SCOUNTRY = 6;
// Only for these two. The length with the closing zero; without room for it, the length that is needed, or 0.
int GetLocaleInfoW(LCID locale, DWORD what, LPWSTR text, int size);
