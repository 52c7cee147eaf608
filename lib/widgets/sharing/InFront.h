#pragma once

class QWidget;

// Keeps a window above those of all other programs for as long as it lives, also above full-screen ones, and
// a question above all else of the client. To be called before it is shown.
void keepInFront(QWidget& window);
// The system tells when the windows' order changes, but of none that is moved above them.
void comeToFront();
// The same for one that has no frame, and comes without taking the keyboard.
void keepPanelInFront(QWidget& panel);

// Where a click on a part of a window without a frame would go now. As the system sees it: the window itself
// believes what it is told. Behind a logon screen nobody clicks.
enum class Reach { There, ToACover, Nowhere };
Reach reachOf(const QWidget& part);

bool isWholeOnScreen(const QWidget& window);
// Whether somebody in front of the screen could read it now: that is not locked, and nothing lies over any
// of it but the client's yellow lines.
bool canBeRead(const QWidget& window);

// Whether another client's question has the keyboard.
bool isAskedElsewhere();
