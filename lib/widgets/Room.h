#pragma once

class QApplication;
class QRect;
class QScreen;
class QSize;
class QWidget;

// Keeps all windows of the process on a screen, beside the taskbar and above the sharing bar: each window
// when it opens, and all of them when a screen changes or goes.
void keepWindowsInRoom(QApplication& application);

// The part of a screen where windows lie.
QRect roomOn(const QScreen& screen);
// Moves a window into that part, and makes one smaller that is too large for it.
void bringIntoRoom(QWidget& window);

// The place itself, or the nearest one that lies wholly in the room. A place that is larger than the room
// begins at its upper left corner.
QRect movedInto(const QRect& room, QRect place);

// With the frame and the title, also before the desktop has drawn them.
QSize sizeWithFrame(const QWidget& window);
