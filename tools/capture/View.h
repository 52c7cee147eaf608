#pragma once

#include <QImage>
#include <QLabel>
#include <QWidget>
#include <mutex>

#include "qdmmedialib.h"

// Shows the latest picture in a window, with what it has cost. S saves it.
class View final : public QWidget, public qdmmedialib::IVideoFrameSink {
public:
    // What the latest picture has cost, for people. Called on the thread that makes the pictures.
    using TellCost = std::function<QString()>;

    explicit View(TellCost tellCost);

    // qdmmedialib::IVideoFrameSink
    void push(qdmmedialib::IVideoFrame* frame) override;

    // Null until the first one has come.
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
