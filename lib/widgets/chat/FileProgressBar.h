#pragma once

#include <QPixmap>
#include <QTimer>
#include <QWidget>

#include "widgets/theme/ThemeController.h"

// How much of a file has arrived, with the file's name in the bar. The pattern moves while the bar is shown.
class FileProgressBar final : public QWidget {
    Q_OBJECT

public:
    FileProgressBar(const ThemeController& theme, const QString& text, QWidget* parent);

    QString text() const { return _text; }
    int percent() const { return _percent; }
    void setPercent(int percent);

protected:
    void paintEvent(QPaintEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    const QPixmap _background;
    const QColor _textColor;
    const QColor _disabledColor;
    const QColor _chunkColor;
    const QString _text;
    int _percent = 0;
    // The pattern's step. After the last one, the pattern looks as before the first.
    int _step = 0;
    QTimer _timer;
};
