/*
 * Turns the tables of a theme into Qt colours, resource paths and a palette. Each lookup tries the
 * loaded table before the defaults. The palette takes a few named colours and mixes the others
 * from them, using contrast to keep faded text legible. The controller holds references to both
 * tables, so they have to outlive it, and a later change in them shows in the next call.
 */
#include "widgets/theme/ThemeController.h"

#include <algorithm>
#include <cmath>
#include <string_view>

namespace {

// The result points into the table that had the name, so it must not be kept beyond a change of
// that table. It is null when neither has it.
template <typename Table>
const typename Table::mapped_type* lookUp(const Table& loaded, const Table& defaults, std::string_view name) {
    for (const auto* table : {&loaded, &defaults}) {
        const auto found = table->find(std::string(name));
        if (found != table->end()) return &found->second;
    }
    return nullptr;
}

// Relative luminance, from 0 for black to 1 for white. The sRGB parts are made linear before they
// are weighted; the weights add up to 1. Alpha plays no part.
double luminance(const QColor& color) {
    const auto linear = [](double part) {
        return part <= 0.04045 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(color.redF()) + 0.7152 * linear(color.greenF()) + 0.0722 * linear(color.blueF());
}

// A share of 0 gives the first colour, 1 the other; 0.25 between 100 and 200 gives 125. The result
// is opaque, whatever the alpha of the two.
QColor mix(const QColor& one, const QColor& other, double share) {
    const auto part = [&](double a, double b) { return a + (b - a) * share; };
    return QColor::fromRgbF(part(one.redF(), other.redF()), part(one.greenF(), other.greenF()),
                            part(one.blueF(), other.blueF()));
}

// The palest colour in which the text can still be read on all of these backgrounds.
QColor faded(const QColor& text, std::initializer_list<QColor> backgrounds) {
    constexpr double legible = 4.5;
    constexpr double step = 0.02;
    // Starts halfway between the first background and the text, and moves towards the text until
    // the contrast suffices on every background. Black on white fails at 0.5 with about 4.0 and
    // passes at 0.54 with about 4.6. If no step passes, the text colour itself is returned,
    // whatever its contrast. The list must not be empty.
    for (double share = 0.5; share < 1; share += step) {
        const auto paler = mix(*backgrounds.begin(), text, share);
        const auto isLegible = [&](const QColor& each) { return contrast(paler, each) >= legible; };
        if (std::all_of(backgrounds.begin(), backgrounds.end(), isLegible)) return paler;
    }
    return text;
}

} // namespace

ThemeController::ThemeController(const UiTheme::Tables& loaded, const UiTheme::Tables& defaults)
    : _loaded(loaded), _defaults(defaults) {}

QColor ThemeController::color(std::string_view name) const {
    const auto* const found = lookUp(_loaded.colors, _defaults.colors, name);
    return found ? QColor(found->red, found->green, found->blue, found->alpha) : QColor(255, 0, 0);
}

QString ThemeController::asset(const char* name) const {
    const auto* const found = lookUp(_loaded.assets, _defaults.assets, name);
    return found ? ":/qtPlatform/" + QString::fromStdString(*found) : QString();
}

QPalette ThemeController::palette() const {
    const auto window = color("Chat.WindowBackground");
    const auto text = color("Chat.ButtonForeground");
    const auto base = color("Chat.AgentMessageBackground");
    const auto baseText = color("Chat.AgentMessageForeground");
    const auto accent = color("Chat.ProgressBarChunk");

    // This constructor derives all roles from the button and window colours; the calls below
    // replace those that the theme decides. The button is 4 percent of the way to the text colour,
    // enough to stand out from the window.
    QPalette palette(mix(window, text, 0.04), window);
    palette.setColor(QPalette::WindowText, text);
    palette.setColor(QPalette::ButtonText, text);
    palette.setColor(QPalette::Base, base);
    palette.setColor(QPalette::AlternateBase, mix(base, baseText, 0.04));
    palette.setColor(QPalette::Text, baseText);
    // The style makes menus a little lighter.
    const auto pale = faded(text, {window, base, base.lighter(108), color("Chat.MessageBoxBackground")});
    palette.setColor(QPalette::PlaceholderText, pale);
    palette.setColor(QPalette::Highlight, accent);
    // The accent can be light or dark depending on the theme, so the text on it is chosen by
    // contrast.
    palette.setColor(QPalette::HighlightedText, readableOn(accent));
    palette.setColor(QPalette::ToolTipBase, base);
    palette.setColor(QPalette::ToolTipText, baseText);
    palette.setColor(QPalette::Link, mix(text, QColor(0, 110, 220), 0.7));
    // Borders.
    palette.setColor(QPalette::Mid, mix(window, text, 0.25));
    // Has to follow the calls above: setColor without a group sets the role for every state, and
    // would overwrite the disabled colour.
    for (const auto role : {QPalette::WindowText, QPalette::ButtonText, QPalette::Text}) {
        palette.setColor(QPalette::Disabled, role, pale);
    }
    return palette;
}

double contrast(const QColor& one, const QColor& other) {
    // Sorting makes the order of the arguments irrelevant: black and white give 1.05 / 0.05 = 21
    // either way. The braces matter, since minmax then returns values; with two plain temporaries
    // it would return references to objects already gone.
    const auto [darker, lighter] = std::minmax({luminance(one), luminance(other)});
    return (lighter + 0.05) / (darker + 0.05);
}

QColor readableOn(const QColor& background) {
    // On a tie the result is white.
    return contrast(Qt::black, background) > contrast(Qt::white, background) ? Qt::black : Qt::white;
}
