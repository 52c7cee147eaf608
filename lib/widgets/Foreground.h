#pragma once

class QWidget;

// Keeps a window above those of all other programs. To be called before it is shown.
void keepInFront(QWidget& window);
// The same for one that has no frame, and comes without taking the keyboard.
void keepPanelInFront(QWidget& panel);

// Whether mouse or keys have been used within the last two seconds.
bool isCustomerAtWork();
// Whether another program has the keyboard, and whether no window has it at all.
bool isCustomerElsewhere();
bool isKeyboardFree();

// Shows a window in front of the others that nobody at the computer has asked for. It gets the keyboard only
// when that is free: what the customer is typing elsewhere goes on there. False where it is not.
bool comeForward(QWidget& window);

// For a window that the customer has asked for, wherever they are: on another desktop, or where all windows
// are hidden. It may be minimised, too.
void bringCustomerTo(const QWidget& window);
