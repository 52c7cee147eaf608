#pragma once

class QWidget;

// Shows a window in front of the others that nobody at the computer has asked for. Whoever is typing goes on
// where they are: it gets the keyboard only when nobody has it.
void comeForward(QWidget& window);
