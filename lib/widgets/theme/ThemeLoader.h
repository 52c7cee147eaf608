#pragma once

#include <map>
#include <memory>
#include <string>

#include "text/json/Json.h"
#include "widgets/theme/UiTheme.h"

namespace UiTheme {

// Reads the elements of one type into their table.
class ElementVisitor {
public:
    virtual ~ElementVisitor() = default;

    virtual const char* type() const = 0;
    // False, after a line in the log, when the element can't be used.
    virtual bool visit(const std::string& name, const persistence::JsonValue& element) = 0;
};

std::unique_ptr<ElementVisitor> createColorVisitor(Tables& tables);
std::unique_ptr<ElementVisitor> createFontVisitor(Tables& tables);
std::unique_ptr<ElementVisitor> createAssetVisitor(Tables& tables);

} // namespace UiTheme

// Hands each element of a theme document to the visitor for its type.
class ThemeLoader {
public:
    void addElementVisitor(std::unique_ptr<UiTheme::ElementVisitor> visitor);
    // False when the document is no array. What is wrong with a single element is only logged.
    bool loadFromJson(const persistence::JsonValue& document) const;

private:
    std::map<std::string, std::unique_ptr<UiTheme::ElementVisitor>> _visitors;
};
