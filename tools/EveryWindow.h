#pragma once

#include <functional>

#include <QString>
#include <QWidget>

#include "widgets/theme/ThemeController.h"

using WindowVisitor = std::function<void(QWidget& window, const QString& name)>;

// Shows every window that the customer can see, one after the other, as it is in the middle of a session.
// Where files are chosen, the folder is open.
void showEveryWindow(const ThemeController& theme, const QString& folder, const WindowVisitor& look);
