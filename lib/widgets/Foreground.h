#pragma once

class QWidget;

// Which window is in front, and which one has the keyboard. A window that opens by itself must not take the
// keyboard from what the customer is typing.

// Keeps a window above those of all other programs. To be called before it is shown.
void keepInFront(QWidget& window);
// The same for a window without a frame. It does not take the keyboard when it opens.
void keepPanelInFront(QWidget& panel);

// Whether the customer has used the mouse or the keys within the last two seconds.
bool isCustomerAtWork();
// Whether another program has the keyboard.
bool isCustomerElsewhere();
// Whether no window has the keyboard.
bool isKeyboardFree();

// Shows a window that the customer has not asked for, in front of the others. It gets the keyboard only when
// no window has it. Returns whether it does.
bool comeForward(QWidget& window);

// Shows a window that the customer has asked for. It may be minimised, or on another desktop.
void bringCustomerTo(const QWidget& window);
