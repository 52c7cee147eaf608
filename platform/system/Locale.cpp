#include <unicode/uloc.h>

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <string_view>

#include "text/Text.h"
#include "winbase.h"
#include "winnls.h"

namespace {

struct Locale {
    LCID id;
    std::string_view name;
};

// The low ten bits are the language. The first entry of a language also serves for its missing regions.
constexpr Locale locales[] = {
    {0x0409, "en-US"}, {0x0809, "en-GB"}, {0x0C09, "en-AU"}, {0x1009, "en-CA"}, {0x4009, "en-IN"},
    {0x0009, "en"},    {0x040C, "fr-FR"}, {0x080C, "fr-BE"}, {0x0C0C, "fr-CA"}, {0x100C, "fr-CH"},
    {0x000C, "fr"},    {0x0C0A, "es-ES"}, {0x080A, "es-MX"}, {0x2C0A, "es-AR"}, {0x000A, "es"},
    {0x0407, "de-DE"}, {0x0807, "de-CH"}, {0x0C07, "de-AT"}, {0x0007, "de"},    {0x0410, "it-IT"},
    {0x0810, "it-CH"}, {0x0010, "it"},    {0x0816, "pt-PT"}, {0x0416, "pt-BR"}, {0x0016, "pt"}};

constexpr DWORD regionBits = 0xFC00;

std::string localeOfEnvironment() {
    for (const auto variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* value = std::getenv(variable);
        if (!value || !*value) continue;
        std::string name = value;
        name.erase(std::min(name.find_first_of(".@"), name.size()));
        std::replace(name.begin(), name.end(), '_', '-');
        return name == "C" || name == "POSIX" ? "en-US" : name;
    }
    return "en-US";
}

} // namespace

LCID GetThreadLocale() {
    const auto name = localeOfEnvironment();
    const auto language = name.substr(0, name.find('-')) + '-';
    LCID sameLanguage = LOCALE_CUSTOM_UNSPECIFIED;
    for (const auto& locale : locales) {
        if (locale.name == name) return locale.id;
        if (sameLanguage == LOCALE_CUSTOM_UNSPECIFIED && locale.name.substr(0, language.size()) == language) {
            sameLanguage = locale.id;
        }
    }
    return sameLanguage;
}

int LCIDToLocaleName(LCID locale, LPWSTR name, int size, DWORD flags) {
    const auto found = std::find_if(std::begin(locales), std::end(locales),
                                    [&](const Locale& known) { return known.id == locale; });
    if (found == std::end(locales) || (!(locale & regionBits) && !(flags & LOCALE_ALLOW_NEUTRAL_NAMES))) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return 0;
    }
    const auto wide = text::toWide(found->name);
    if (static_cast<std::size_t>(size) <= wide.size()) {
        SetLastError(ERROR_INSUFFICIENT_BUFFER);
        return 0;
    }
    std::copy_n(wide.c_str(), wide.size() + 1, name);
    return static_cast<int>(wide.size()) + 1;
}

int GetLocaleInfoW(LCID, DWORD, LPWSTR text, int size) {
    const auto locale = localeOfEnvironment();
    char16_t country[128];
    UErrorCode error = U_ZERO_ERROR;
    const auto length =
        uloc_getDisplayCountry(locale.c_str(), locale.c_str(), country, std::size(country), &error);
    if (U_FAILURE(error)) return 0;
    const auto wide = text::fromUtf16({country, static_cast<std::size_t>(length)});
    const auto needed = static_cast<int>(wide.size()) + 1;
    if (size == 0) return needed;
    if (size < needed) {
        SetLastError(ERROR_INSUFFICIENT_BUFFER);
        return 0;
    }
    std::copy_n(wide.c_str(), wide.size() + 1, text);
    return needed;
}
