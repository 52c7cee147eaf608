#include "widgets/theme/ThemeController.h"

#include <cmath>

namespace {

template <typename Table>
const typename Table::mapped_type* find(const Table& loaded, const Table& defaults, const char* name) {
    for (const auto* table : {&loaded, &defaults}) {
        const auto found = table->find(name);
        if (found != table->end()) return &found->second;
    }
    return nullptr;
}

QColor mix(const QColor& one, const QColor& other, double share) {
    const auto part = [&](double a, double b) { return a + (b - a) * share; };
    return QColor::fromRgbF(part(one.redF(), other.redF()), part(one.greenF(), other.greenF()),
                            part(one.blueF(), other.blueF()));
}

} // namespace

ThemeController::ThemeController(const UiTheme::Tables& loaded, const UiTheme::Tables& defaults)
    : _loaded(loaded), _defaults(defaults) {}

QColor ThemeController::color(const char* name) const {
    const auto* const found = find(_loaded.colors, _defaults.colors, name);
    return found ? QColor(found->red, found->green, found->blue, found->alpha) : QColor(255, 0, 0);
}

QString ThemeController::asset(const char* name) const {
    const auto* const found = find(_loaded.assets, _defaults.assets, name);
    return found ? ":/qtPlatform/" + QString::fromStdString(*found) : QString();
}

QPalette ThemeController::palette() const {
    const auto window = color("Chat.WindowBackground");
    const auto text = color("Chat.ButtonForeground");
    const auto base = color("Chat.AgentMessageBackground");
    const auto baseText = color("Chat.AgentMessageForeground");
    const auto accent = color("Chat.ProgressBarChunk");

    QPalette palette(mix(window, text, 0.04), window);
    palette.setColor(QPalette::WindowText, text);
    palette.setColor(QPalette::ButtonText, text);
    palette.setColor(QPalette::Base, base);
    palette.setColor(QPalette::AlternateBase, mix(base, baseText, 0.04));
    palette.setColor(QPalette::Text, baseText);
    palette.setColor(QPalette::PlaceholderText, mix(base, baseText, 0.6));
    palette.setColor(QPalette::Highlight, accent);
    palette.setColor(QPalette::HighlightedText, readableOn(accent));
    palette.setColor(QPalette::ToolTipBase, base);
    palette.setColor(QPalette::ToolTipText, baseText);
    palette.setColor(QPalette::Link, mix(text, QColor(0, 110, 220), 0.7));
    // Borders.
    palette.setColor(QPalette::Mid, mix(window, text, 0.25));
    for (const auto role : {QPalette::WindowText, QPalette::ButtonText, QPalette::Text}) {
        palette.setColor(QPalette::Disabled, role, mix(window, text, 0.45));
    }
    return palette;
}

QString ThemeController::toCss(const QColor& color) {
    return QString("rgba(%1,%2,%3,%4)")
        .arg(color.red())
        .arg(color.green())
        .arg(color.blue())
        .arg(color.alpha());
}

QColor readableOn(const QColor& background) {
    const auto linear = [](double part) {
        return part <= 0.04 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
    };
    const double luminance = 0.2126 * linear(background.redF()) + 0.7152 * linear(background.greenF()) +
                             0.0722 * linear(background.blueF());
    return luminance > 0.18 ? Qt::black : Qt::white;
}
