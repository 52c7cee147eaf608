#pragma once

#include <catch2/catch.hpp>
#include <cstdlib>

#include <QAccessible>
#include <QTest>

#include "widgets/IncomingWork.h"
#include "widgets/WindowApplication.h"
#include "widgets/theme/ThemeController.h"

// Qt with windows that nobody sees, in English.
struct WindowsFixture {
    char name[5] = "test";
    char* arguments[2] = {name, nullptr};
    int argumentCount = (setenv("QT_QPA_PLATFORM", "offscreen", 1), 1);
    const std::unique_ptr<QApplication> application = createWindowApplication(argumentCount, arguments, "en");
    const ThemeController theme{UiTheme::defaults(), UiTheme::defaults()};

    static void settle() {
        while (hasIncomingWork()) QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        for (int i = 0; i < 5; ++i) QCoreApplication::processEvents();
    }
};
