#pragma once

#include <string_view>

#include <QColor>
#include <QPalette>
#include <QString>

#include "widgets/theme/UiTheme.h"

// Tells the widgets the colour or the image of an element: the one of the loaded theme, or else of the
// built-in one. An element that neither theme has is red, or has no image.
class ThemeController {
public:
    ThemeController(const UiTheme::Tables& loaded, const UiTheme::Tables& defaults);

    QColor color(std::string_view name) const;
    // The path of a resource.
    QString asset(const char* name) const;
    // The colours of ordinary widgets, which follow from those of the theme.
    QPalette palette() const;

private:
    const UiTheme::Tables& _loaded;
    const UiTheme::Tables& _defaults;
};

// From 1 to 21, as in the Web Content Accessibility Guidelines.
double contrast(const QColor& one, const QColor& other);
// Black or white, whichever is easier to read on this background.
QColor readableOn(const QColor& background);
