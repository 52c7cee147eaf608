#pragma once

class QWidget;

// How wide a window has to be for its title to be read whole.
int titleWidth(const QWidget& window);
// How high it can be below its title without reaching under the sharing bar: large letters leave little room.
int highestBelowTitle(const QWidget& window);
