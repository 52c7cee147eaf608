#include "widgets/sharing/InFront.h"

#include <QWidget>

void keepInFront(QWidget& window) {
    window.setWindowFlag(Qt::WindowStaysOnTopHint);
}

void keepPanelInFront(QWidget& panel) {
    // Some window managers put a full-screen window above all that merely wants to stay on top.
    panel.setWindowFlags(panel.windowFlags() | Qt::FramelessWindowHint | Qt::BypassWindowManagerHint);
    panel.setAttribute(Qt::WA_ShowWithoutActivating);
    keepInFront(panel);
}
