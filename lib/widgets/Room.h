#pragma once

class QApplication;
class QRect;
class QScreen;
class QSize;
class QWidget;

// Where the customer's windows lie on a screen: beside the taskbars, and above the sharing bar.
QRect roomOn(const QScreen& screen);

// The same place, or the next one where all of it is in the room. Where that is too small, its upper left
// corner is.
QRect movedInto(const QRect& room, QRect place);

// Many a desktop gives a window its frame and title only when it is seen.
QSize sizeWithFrame(const QWidget& window);

// Brings all of a window there, also one that is higher than that.
void bringIntoRoom(QWidget& window);

// Does so with each that opens, and with all whenever the screens change: one may be smaller by now, or gone.
// In between a window lies where the customer has put it.
void keepWindowsInRoom(QApplication& application);
