#pragma once

#include <QFileSystemWatcher>
#include <QPixmap>
#include <QWidget>

// The background of the screen.
class Desktop : public QWidget {
public:
    explicit Desktop(const QString& note);

    bool isPainted() const { return _isPainted; }

private:
    void paintEvent(QPaintEvent*) override;

    const QString _note;
    // The user's picture, or nothing.
    QPixmap _wallpaper;
    QFileSystemWatcher _changes;
    bool _isPainted = false;
};
