#pragma once

#include <functional>

#include <QString>
#include <QWidget>

#include "widgets/theme/ThemeController.h"

using WindowVisitor = std::function<void(QWidget& window, const QString& name)>;

// Shows every window that the customer can see, one after the other, as in the middle of a session. Windows
// for choosing files show the given folder.
void showEveryWindow(const ThemeController& theme, const QString& folder, const WindowVisitor& look);
