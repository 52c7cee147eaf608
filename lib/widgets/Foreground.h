#pragma once

class QWidget;

// Until nobody has touched mouse or keys for two seconds; 0 when that is so.
int msUntilRest();

// Shows a window in front of the others that nobody at the computer has asked for. Whoever is typing goes on
// where they are: it gets the keyboard only when nobody has it. False where somebody has.
bool comeForward(QWidget& window);

// For a window that the customer has asked for or has to see, wherever they are: on another desktop, or where
// all windows are hidden. It may be minimised, too.
void bringCustomerTo(const QWidget& window);

// Whether a window other than the chat waits for an answer or a choice.
bool isAnythingAsked(const QWidget& chat);
