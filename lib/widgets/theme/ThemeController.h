#pragma once

#include <string_view>

#include <QColor>
#include <QPalette>
#include <QString>

#include "widgets/theme/UiTheme.h"

// Answers the widgets' questions for the colour or the image of an element: from the loaded theme, else from
// the defaults. An element that neither knows shows red, or no image.
class ThemeController {
public:
    ThemeController(const UiTheme::Tables& loaded, const UiTheme::Tables& defaults);

    QColor color(std::string_view name) const;
    // The path of a resource.
    QString asset(const char* name) const;
    // What windows and their ordinary widgets look like, so that no text is left without a colour.
    QPalette palette() const;

private:
    const UiTheme::Tables& _loaded;
    const UiTheme::Tables& _defaults;
};

// From 1 to 21, as the rules for legible pages count it.
double contrast(const QColor& one, const QColor& other);
// Black or white, whichever can be read on this background.
QColor readableOn(const QColor& background);
