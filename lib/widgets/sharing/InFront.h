#pragma once

class QWidget;

// Keeps a window without a frame above all others for as long as it lives, also above full-screen ones. To be
// called before it is shown. It comes without taking the keyboard.
void keepInFront(QWidget& window);
