#include "widgets/WindowStyle.h"

#include <algorithm>

#include <QAbstractButton>
#include <QGuiApplication>
#include <QIcon>
#include <QLabel>
#include <QPainter>
#include <QStyleOption>

#include "widgets/theme/ThemeController.h"

namespace {

constexpr qreal radius = 4;
constexpr int scrollBarWidth = 12;
constexpr int shortestSlider = 24;
constexpr int focusWidth = 2;
constexpr QSize smallestButton(76, 28);
constexpr QSize aroundToolButton(10, 12);

void drawBox(QPainter* painter, const QRect& rect, const QBrush& fill, const QColor& border,
             qreal width = 1) {
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setBrush(fill);
    painter->setPen(QPen(border, width));
    const auto inset = width / 2;
    painter->drawRoundedRect(QRectF(rect).adjusted(inset, inset, -inset, -inset), radius, radius);
    painter->restore();
}

bool isDefaultButton(const QStyleOption* option) {
    const auto* const button = qstyleoption_cast<const QStyleOptionButton*>(option);
    return button && (button->features & QStyleOptionButton::DefaultButton) &&
           (option->state & QStyle::State_Enabled);
}

// Darkens a button while the mouse is over it or presses it.
void drawShade(const QStyleOption* option, const QRect& rect, QPainter* painter) {
    const bool isPressed = option->state & (QStyle::State_Sunken | QStyle::State_On);
    const bool isHovered =
        (option->state & QStyle::State_Enabled) && (option->state & QStyle::State_MouseOver);
    if (!isPressed && !isHovered) return;
    const ThemeController theme(UiTheme::loaded(), UiTheme::defaults());
    auto shade = theme.color(isPressed ? "Chat.ButtonPressed" : "Chat.ButtonHover");
    // A theme could otherwise hide the button's text.
    constexpr int mostAlpha = 0x33;
    shade.setAlpha(std::min(shade.alpha(), mostAlpha));
    drawBox(painter, rect, shade, Qt::transparent);
}

void drawFocus(const QStyleOption* option, QPainter* painter) {
    drawBox(painter, option->rect, Qt::NoBrush, option->palette.color(QPalette::WindowText), focusWidth);
}

void drawButton(const QStyleOption* option, QPainter* painter) {
    auto rect = option->rect;
    if (option->state & QStyle::State_HasFocus) {
        drawFocus(option, painter);
        // A gap between frame and button, since some buttons have the frame's colour.
        constexpr int inside = focusWidth + 1;
        rect.adjust(inside, inside, -inside, -inside);
    }
    const bool isDefault = isDefaultButton(option);
    const auto fill = option->palette.color(isDefault ? QPalette::Highlight : QPalette::Button);
    drawBox(painter, rect, fill, isDefault ? fill : option->palette.color(QPalette::Mid));
    drawShade(option, rect, painter);
}

void drawScrollBar(const QStyleOptionSlider& option, const QRect& slider, QPainter* painter) {
    painter->fillRect(option.rect, option.palette.color(QPalette::Window));
    if (option.maximum <= option.minimum) return;
    auto color = option.palette.color(QPalette::WindowText);
    const bool isActive = option.state & (QStyle::State_MouseOver | QStyle::State_Sunken);
    color.setAlphaF(isActive ? 0.5 : 0.25);
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(Qt::NoPen);
    painter->setBrush(color);
    const auto bar = QRectF(slider).adjusted(3, 3, -3, -3);
    const auto round = std::min(bar.width(), bar.height()) / 2;
    painter->drawRoundedRect(bar, round, round);
    painter->restore();
}

// For message boxes and file dialogs.
constexpr std::pair<QStyle::StandardPixmap, const char*> icons[] = {
    {QStyle::SP_MessageBoxInformation, "Alert"},
    {QStyle::SP_MessageBoxQuestion, "Question"},
    {QStyle::SP_MessageBoxWarning, "Question"},
    {QStyle::SP_MessageBoxCritical, "CrossFail"},
    {QStyle::SP_FileDialogBack, "files/back"},
    {QStyle::SP_ArrowBack, "files/back"},
    {QStyle::SP_ArrowForward, "files/forward"},
    {QStyle::SP_FileDialogToParent, "files/up"},
    {QStyle::SP_FileDialogNewFolder, "files/newfolder"},
    {QStyle::SP_FileDialogListView, "files/list"},
    {QStyle::SP_FileDialogDetailedView, "files/details"},
    {QStyle::SP_DirIcon, "files/folder"},
    {QStyle::SP_DirLinkIcon, "files/folder"},
    {QStyle::SP_DirHomeIcon, "files/folder"},
    {QStyle::SP_FileIcon, "files/file"},
    {QStyle::SP_FileLinkIcon, "files/file"},
    {QStyle::SP_ComputerIcon, "files/computer"},
    {QStyle::SP_DriveHDIcon, "files/computer"},
};

} // namespace

WindowStyle::WindowStyle() : QProxyStyle("Fusion") {}

int WindowStyle::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const {
    switch (metric) {
        case PM_ScrollBarExtent:
            return scrollBarWidth;
        case PM_ScrollBarSliderMin:
            return shortestSlider;
        default:
            return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

// Texts hold names that a technician has chosen. Qt would take one for markup, and open the files in it.
void WindowStyle::polish(QWidget* widget) {
    if (auto* const label = qobject_cast<QLabel*>(widget)) label->setTextFormat(Qt::PlainText);
    QProxyStyle::polish(widget);
}

int WindowStyle::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                           QStyleHintReturn* returnData) const {
    if (hint == SH_DialogButtonBox_ButtonsHaveIcons) return 0;
    if (hint == SH_UnderlineShortcut) return 0;
    return QProxyStyle::styleHint(hint, option, widget, returnData);
}

QSize WindowStyle::sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& size,
                                    const QWidget* widget) const {
    auto result = QProxyStyle::sizeFromContents(type, option, size, widget);
    if (type == CT_PushButton) {
        result = QSize(size.width() + 28, size.height() + 12).expandedTo(smallestButton);
    } else if (type == CT_ToolButton) {
        result = size + aroundToolButton;
    } else if (type == CT_LineEdit) {
        result.setHeight(std::max(result.height(), smallestButton.height()));
    }
    return result;
}

void WindowStyle::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                                const QWidget* widget) const {
    switch (element) {
        case PE_PanelButtonCommand:
            drawButton(option, painter);
            return;
        case PE_PanelButtonTool:
            drawShade(option, option->rect, painter);
            return;
        case PE_FrameDefaultButton:
            return;
        case PE_FrameFocusRect:
            // A button draws its focus itself.
            if (option->state & State_KeyboardFocusChange && !qobject_cast<const QAbstractButton*>(widget))
                drawFocus(option, painter);
            return;
        case PE_PanelLineEdit:
        case PE_FrameLineEdit: {
            const bool hasFocus = option->state & State_HasFocus;
            const auto border = option->palette.color(hasFocus ? QPalette::WindowText : QPalette::Mid);
            const auto fill =
                element == PE_PanelLineEdit ? option->palette.brush(QPalette::Base) : QBrush(Qt::NoBrush);
            drawBox(painter, option->rect, fill, border, hasFocus ? 1.5 : 1);
            return;
        }
        default:
            QProxyStyle::drawPrimitive(element, option, painter, widget);
    }
}

void WindowStyle::drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                              const QWidget* widget) const {
    const auto* const frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
    if (element == CE_ShapedFrame && frame && frame->frameShape == QFrame::Box) {
        // The frame shows that the keyboard scrolls this area.
        if (option->state & State_HasFocus) drawFocus(option, painter);
        return;
    }
    if (element == CE_PushButtonLabel && isDefaultButton(option)) {
        auto label = *static_cast<const QStyleOptionButton*>(option);
        label.palette.setColor(QPalette::ButtonText, label.palette.color(QPalette::HighlightedText));
        QProxyStyle::drawControl(element, &label, painter, widget);
        return;
    }
    QProxyStyle::drawControl(element, option, painter, widget);
}

void WindowStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option,
                                     QPainter* painter, const QWidget* widget) const {
    const auto* const bar = qstyleoption_cast<const QStyleOptionSlider*>(option);
    if (control == CC_ScrollBar && bar) {
        drawScrollBar(*bar, subControlRect(CC_ScrollBar, option, SC_ScrollBarSlider, widget), painter);
        return;
    }
    QProxyStyle::drawComplexControl(control, option, painter, widget);
    if (control == CC_ToolButton && option->state & State_HasFocus) drawFocus(option, painter);
}

// A scroll bar without arrows.
QRect WindowStyle::subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                                  const QWidget* widget) const {
    const auto* const bar = qstyleoption_cast<const QStyleOptionSlider*>(option);
    if (control != CC_ScrollBar || !bar) return QProxyStyle::subControlRect(control, option, part, widget);

    const bool isUpright = bar->orientation == Qt::Vertical;
    const int length = isUpright ? bar->rect.height() : bar->rect.width();
    const int range = bar->maximum - bar->minimum;
    int sliderLength = length;
    if (range > 0) {
        const auto share = qint64(bar->pageStep) * length / (qint64(range) + bar->pageStep);
        sliderLength = std::min(length, std::max(shortestSlider, int(share)));
    }
    const int start = sliderPositionFromValue(bar->minimum, bar->maximum, bar->sliderPosition,
                                              length - sliderLength, bar->upsideDown);
    const auto stretch = [&](int from, int size) {
        const auto rect =
            isUpright ? QRect(0, from, bar->rect.width(), size) : QRect(from, 0, size, bar->rect.height());
        return visualRect(bar->direction, bar->rect, rect.translated(bar->rect.topLeft()));
    };
    switch (part) {
        case SC_ScrollBarSlider:
            return stretch(start, sliderLength);
        case SC_ScrollBarSubPage:
            return stretch(0, start);
        case SC_ScrollBarAddPage:
            return stretch(start + sliderLength, length - start - sliderLength);
        case SC_ScrollBarGroove:
            return bar->rect;
        default:
            return {};
    }
}

// Qt would make a disabled icon grey, which can't be seen on a white one.
QPixmap WindowStyle::generatedIconPixmap(QIcon::Mode mode, const QPixmap& pixmap,
                                         const QStyleOption* option) const {
    if (mode != QIcon::Disabled) return QProxyStyle::generatedIconPixmap(mode, pixmap, option);
    QPixmap faded(pixmap.size());
    faded.setDevicePixelRatio(pixmap.devicePixelRatio());
    faded.fill(Qt::transparent);
    QPainter painter(&faded);
    painter.setOpacity(0.4);
    painter.drawPixmap(0, 0, pixmap);
    return faded;
}

QIcon WindowStyle::standardIcon(StandardPixmap icon, const QStyleOption* option,
                                const QWidget* widget) const {
    const auto* const found = std::find_if(std::begin(icons), std::end(icons),
                                           [&](const auto& each) { return each.first == icon; });
    if (found == std::end(icons)) return QProxyStyle::standardIcon(icon, option, widget);
    const bool isDark = QGuiApplication::palette().color(QPalette::Window).lightness() < 128;
    return QIcon(QString(":/qtPlatform/") + found->second + (isDark ? "-dark.svg" : ".svg"));
}
