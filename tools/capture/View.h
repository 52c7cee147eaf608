#pragma once

#include <QImage>
#include <QLabel>
#include <QWidget>
#include <mutex>

#include "qdmmedialib.h"

// Shows the latest picture and its cost in a window. The key S saves the picture.
class View final : public QWidget, public qdmmedialib::IVideoFrameSink {
public:
    // Returns the cost of the latest picture as a text. Called on the thread that makes the pictures.
    using TellCost = std::function<QString()>;

    explicit View(TellCost tellCost);

    // qdmmedialib::IVideoFrameSink
    void push(qdmmedialib::IVideoFrame* frame) override;

    // Null before the first picture.
    QImage picture() const;

protected:
    // QWidget
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void save();

    const TellCost _tellCost;
    mutable std::mutex _mutex;
    QImage _picture;
    QString _cost;
    QString _note = "S saves the picture";
};
