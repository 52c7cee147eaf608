#pragma once

#include <QIcon>
#include <QPicture>
#include <QSize>
#include <QString>

// An SVG file as an icon for widgets on a screen of this scale, where the icon is as large as `size` says.
QIcon renderSvgIcon(const QString& path, double devicePixelRatio, const QSize& size);

// An image file, as sharp as this scale allows and no larger than `size` says.
QPixmap loadImage(const QString& path, double devicePixelRatio, const QSize& size);

// An SVG file as a picture, which is sharp at any scale. Each file is read once.
QPicture renderSvgPicture(const QString& path, const QSize& size);
