#pragma once

class QWidget;

// How wide a window has to be for its title to be read whole.
int titleWidth(const QWidget& window);
