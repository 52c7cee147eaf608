#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "text/json/Json.h"

// The look of the customer's windows: colours, fonts and images by the names of the elements that use them.
// Loaded once, before the first window; nothing writes the tables afterwards.
namespace UiTheme {

struct Rgba {
    std::uint8_t red = 0;
    std::uint8_t green = 0;
    std::uint8_t blue = 0;
    std::uint8_t alpha = 0xff;
};

struct FontSpec {
    std::string family;
    std::int32_t size = 0;
    bool bold = false;
    bool italic = false;
    bool underlined = false;
};

struct Tables {
    std::map<std::string, Rgba> colors;
    std::map<std::string, FontSpec> fonts;
    // Paths below ":/qtPlatform/".
    std::map<std::string, std::string> assets;
};

// The theme that the servers have sent, if any.
const Tables& loaded();
// The built-in theme: the light one, until the dark one is loaded. It has what the sent theme leaves out, and
// alone decides how the questions look.
const Tables& defaults();

// Adds the elements of a theme document: a JSON array of {"type", "name", "value"}, where a font has
// "family", "size", "bold", "italic" and "underlined" in place of the value. Elements that can't be read are
// skipped; false when there is no array.
bool loadTheme(const persistence::JsonValue& document);
bool loadBuiltInTheme(bool dark);

} // namespace UiTheme
