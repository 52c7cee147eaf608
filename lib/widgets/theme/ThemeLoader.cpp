/*
 * Fills the tables of a theme from a JSON array whose elements each have a type, a name and
 * further members. addElementVisitor registers one visitor per type; loadFromJson finds the
 * visitor for each element, which checks the remaining members and writes the entry into its
 * Tables. Visitors therefore have to be registered before loading, and the tables they refer to
 * must still exist then. An element that fails a check is logged and skipped, and the rest are
 * still loaded.
 */
#include "widgets/theme/ThemeLoader.h"

#include <charconv>

#include "common/logging/Logger.h"

using common::Logger;
using persistence::JsonValue;

namespace {

// Null when the element has no such member.
const JsonValue* member(const JsonValue& element, const char* name) {
    // FindMember may be called on objects only, so loadFromJson checks IsObject before anything
    // gets here.
    const auto found = element.FindMember(name);
    return found == element.MemberEnd() ? nullptr : &found->value;
}

} // namespace

// Takes ownership. The first visitor of a type stays; a second one for the same type is destroyed
// on return.
void ThemeLoader::addElementVisitor(std::unique_ptr<UiTheme::ElementVisitor> visitor) {
    Logger logger("ThemeLoader::addElementVisitor");
    if (!visitor) {
        logger.warning("Null visitor cannot be added");
        return;
    }
    // Copied before the visitor is moved away, because the key and the log lines below still need
    // it.
    const std::string type = visitor->type();
    if (!_visitors.emplace(type, std::move(visitor)).second) {
        logger.warning("Theme element visitor already registered for type: %s", type.c_str());
        return;
    }
    logger.trace("Visitor registered for type: %s", type.c_str());
}

// False means that no element was looked at, so the tables are unchanged. True means that the
// array was gone through, even if it was empty or some of its elements were skipped.
bool ThemeLoader::loadFromJson(const JsonValue& document) const {
    Logger logger("ThemeLoader::loadFromJson");
    logger.trace("Loading theme elements from JSON");
    if (_visitors.empty()) {
        logger.warning("No theme element visitors found");
        return false;
    }
    if (!document.IsArray()) {
        logger.error("Root element must be array");
        return false;
    }
    logger.trace("Found %d element(s)", static_cast<int>(document.Size()));
    for (const auto& element : document.GetArray()) {
        if (!element.IsObject()) {
            logger.warning("Found invalid element in the array, it must be an object");
            continue;
        }
        const auto* const typeMember = member(element, "type");
        if (!typeMember) {
            logger.warning("Found element without type field");
            continue;
        }
        if (!typeMember->IsString()) {
            logger.warning("Invalid element found, type field is missing");
            continue;
        }
        const char* const type = typeMember->GetString();
        const auto* const name = member(element, "name");
        // The result may be the end of the map; it is used only in the last branch, after the
        // checks on it and on the name.
        const auto visitor = _visitors.find(type);
        if (!name) {
            logger.warning("Found element without name field, type: %s", type);
        } else if (visitor == _visitors.end()) {
            logger.warning("No visitor found for element type: %s", type);
        } else if (!name->IsString()) {
            // The name's kind is tested before visit, because GetString requires a string.
            logger.warning("Invalid element found, name field is missing, type: %s", type);
        } else if (!visitor->second->visit(name->GetString(), element)) {
            // The visitors here have already logged the exact reason; this line adds the type.
            logger.warning("Visiting failed for type: %s", type);
        }
    }
    return true;
}

namespace UiTheme {
namespace {

// Stores a colour written as RRGGBB or RRGGBBAA. A refused element leaves the table as it was, so
// an earlier colour of the same name remains, and without one ThemeController turns to the
// defaults.
class ThemeColorVisitor final : public ElementVisitor {
public:
    explicit ThemeColorVisitor(Tables& tables) : _tables(tables) {}

    const char* type() const override { return "color"; }

    bool visit(const std::string& name, const JsonValue& element) override {
        Logger logger("ThemeColorVisitor");
        logger.trace("Visiting color: %s", name.c_str());
        const auto* const value = member(element, "value");
        if (!value) {
            logger.warning("Color element doesn't have a value: %s", name.c_str());
            return false;
        }
        if (!value->IsString()) {
            logger.warning("Color element's value is not a string: %s", name.c_str());
            return false;
        }
        const std::string text = value->GetString();
        // The length alone tells the two forms apart, and a leading # counts: "#ff8000" has seven
        // characters and is refused.
        if (text.size() != 6 && text.size() != 8) {
            logger.warning("Only 24-bit (RGB) and 32-bit (RGBA) color values are accepted: %s", name.c_str());
            return false;
        }
        logger.trace("Parsing color value: %s", text.c_str());
        // The number ends at the first character that is no digit.
        std::uint32_t number = 0;
        std::from_chars(text.data(), text.data() + text.size(), number, 16);
        // Brings the short form into the layout of the long one, with full opacity: "ff8000" is
        // read as 0xff8000 and becomes 0xff8000ff, hence red 255, green 128, blue 0, alpha 255.
        if (text.size() == 6) number = number << 8 | 0xff;
        // The cast keeps just the lowest eight bits of the shifted number.
        const auto byte = [&](int shift) { return static_cast<std::uint8_t>(number >> shift); };
        // Assignment through operator[] lets a later element replace an earlier one of the same
        // name.
        _tables.colors[name] = {byte(24), byte(16), byte(8), byte(0)};
        return true;
    }

private:
    Tables& _tables;
};

// Stores the image path of an element. Whether the image exists is not checked here.
class ThemeAssetVisitor final : public ElementVisitor {
public:
    explicit ThemeAssetVisitor(Tables& tables) : _tables(tables) {}

    const char* type() const override { return "asset"; }

    bool visit(const std::string& name, const JsonValue& element) override {
        Logger logger("ThemeAssetVisitor");
        logger.trace("Visiting asset: %s", name.c_str());
        const auto* const value = member(element, "value");
        if (!value) {
            logger.warning("Asset element doesn't have a value: %s", name.c_str());
            return false;
        }
        if (!value->IsString()) {
            logger.warning("Asset element's value is not a string: %s", name.c_str());
            return false;
        }
        logger.trace("Parsing asset value: %s", value->GetString());
        // The path is relative: ThemeController::asset puts the resource prefix in front of it.
        _tables.assets[name] = value->GetString();
        return true;
    }

private:
    Tables& _tables;
};

// Stores a font. Family and size are required, while the three style flags may be left out.
class ThemeFontVisitor final : public ElementVisitor {
public:
    explicit ThemeFontVisitor(Tables& tables) : _tables(tables) {}

    const char* type() const override { return "font"; }

    bool visit(const std::string& name, const JsonValue& element) override {
        Logger logger("ThemeFontVisitor");
        logger.trace("Visiting font: %s", name.c_str());
        const auto* const family = member(element, "family");
        const auto* const size = member(element, "size");
        // Presence is tested before kind, so that neither pointer is used while null, and the
        // first problem found is the one logged. Each text serves as a format string with the name
        // as its argument, so it needs exactly one %s.
        const char* problem = nullptr;
        if (!family) {
            problem = "Family is missing in font: %s";
        } else if (!size) {
            problem = "Size is missing in font: %s";
        } else if (!family->IsString()) {
            problem = "Family is not a string in font: %s";
        } else if (!size->IsInt()) {
            problem = "Size is not an integer in font: %s";
        }
        if (problem) {
            logger.warning(problem, name.c_str());
            return false;
        }
        // A flag counts only when it is the JSON value true. If it is absent, or written as 1 or
        // "true", it is false, and the font is still accepted.
        const auto isTrue = [&](const char* key) {
            const auto* const value = member(element, key);
            return value && value->IsTrue();
        };
        logger.trace("Font parsed: %s %d", family->GetString(), size->GetInt());
        // The values are matched by position, so their order has to follow that of the table's
        // entry type.
        _tables.fonts[name] = {family->GetString(), size->GetInt(), isTrue("bold"), isTrue("italic"),
                               isTrue("underlined")};
        return true;
    }

private:
    Tables& _tables;
};

} // namespace

// The visitor classes are local to this file, so other code obtains them through these three
// functions. Each visitor keeps a reference to the tables, not a copy, so the caller must keep
// them alive while it is in use.
std::unique_ptr<ElementVisitor> createColorVisitor(Tables& tables) {
    return std::make_unique<ThemeColorVisitor>(tables);
}

std::unique_ptr<ElementVisitor> createFontVisitor(Tables& tables) {
    return std::make_unique<ThemeFontVisitor>(tables);
}

std::unique_ptr<ElementVisitor> createAssetVisitor(Tables& tables) {
    return std::make_unique<ThemeAssetVisitor>(tables);
}

} // namespace UiTheme
