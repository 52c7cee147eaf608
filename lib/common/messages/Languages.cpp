#include "common/messages/Languages.h"

#include "text/IgnoreCase.h"
#include "text/Text.h"

namespace common {
namespace {

constexpr std::string_view languages[] = {"en", "fr", "es", "de", "it", "pt-br"};

} // namespace

std::string supportedLocaleName(LCID locale) {
    wchar_t name[LOCALE_NAME_MAX_LENGTH] = {};
    if (LCIDToLocaleName(locale, name, LOCALE_NAME_MAX_LENGTH, LOCALE_ALLOW_NEUTRAL_NAMES) == 0) return {};
    for (const auto language : languages) {
        if (equalsIgnoringCase(language, text::toUtf8(name))) return std::string(language);
    }
    return {};
}

std::string getThreadLocaleName() {
    const auto locale = GetThreadLocale();
    const auto name = supportedLocaleName(locale);
    return name.empty() ? supportedLocaleName(locale & 0xFF) : name;
}

} // namespace common
