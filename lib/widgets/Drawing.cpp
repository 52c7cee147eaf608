#include "widgets/Drawing.h"

#include <QHash>
#include <QPainter>
#include <QPair>
#include <QSvgRenderer>

QIcon renderSvgIcon(const QString& path, double devicePixelRatio, const QSize& size) {
    QPixmap pixmap(size * devicePixelRatio);
    pixmap.fill(Qt::transparent);
    QSvgRenderer drawing(path);
    QPainter painter(&pixmap);
    drawing.render(&painter);
    painter.end();
    return QIcon(pixmap);
}

QPixmap loadImage(const QString& path, double devicePixelRatio, const QSize& size) {
    QPixmap image(path);
    if (image.isNull()) return image;
    image = image.scaled(size * devicePixelRatio, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    image.setDevicePixelRatio(devicePixelRatio);
    return image;
}

QPicture renderSvgPicture(const QString& path, const QSize& size) {
    if (path.isEmpty()) return QPicture();
    static QHash<QString, QPicture> pictures;
    auto& picture =
        pictures[path + '@' + QString::number(size.width()) + 'x' + QString::number(size.height())];
    if (picture.isNull()) {
        QSvgRenderer drawing(path);
        QPainter painter(&picture);
        drawing.render(&painter, QRectF({0, 0}, size));
    }
    return picture;
}

QPainterPath roundedRectPath(const QRect& rect, const CornerRadii& radii) {
    QPainterPath path;
    const auto [topLeft, topRight, bottomLeft, bottomRight] = radii;
    if (topLeft == 0 && topRight == 0 && bottomLeft == 0 && bottomRight == 0) {
        path.addRect(rect);
        return path;
    }
    const int left = rect.left();
    const int top = rect.top();
    const int right = rect.right();
    const int bottom = rect.bottom();
    path.moveTo(left, bottom - bottomLeft);
    path.lineTo(left, top + topLeft);
    path.arcTo(left, top, 2 * topLeft, 2 * topLeft, 180, -90);
    path.lineTo(right - topRight, top);
    path.arcTo(right - 2 * topRight, top, 2 * topRight, 2 * topRight, 90, -90);
    path.lineTo(right, bottom - bottomRight);
    path.arcTo(right - 2 * bottomRight, bottom - 2 * bottomRight, 2 * bottomRight, 2 * bottomRight, 0, -90);
    path.lineTo(left + bottomLeft, bottom);
    path.arcTo(left, bottom - 2 * bottomLeft, 2 * bottomLeft, 2 * bottomLeft, 270, -90);
    path.closeSubpath();
    return path;
}
