#pragma once

class QWidget;

// Keeps a window above those of all other programs. To be called before it is shown.
void keepInFront(QWidget& window);
// The same for one that has no frame, and comes without taking the keyboard.
void keepPanelInFront(QWidget& panel);
