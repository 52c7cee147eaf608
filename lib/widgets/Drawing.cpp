#include "widgets/Drawing.h"

#include <QHash>
#include <QPainter>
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
