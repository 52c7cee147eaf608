// A minimal Qt program with an icon in the tray and a menu. The agent's tray is compared with it.

#include <QApplication>
#include <QMenu>
#include <QStyle>
#include <QSystemTrayIcon>

int main(int count, char** arguments) {
    const QApplication application(count, arguments);
    QMenu menu;
    menu.addAction("Status: Offline")->setEnabled(false);
    menu.addAction("About");
    menu.addAction("Store autologin credentials...");
    menu.addAction("Revoke autologin credentials")->setVisible(false);
    menu.addSeparator();
    menu.addAction("Uninstall");
    QSystemTrayIcon icon(QApplication::style()->standardIcon(QStyle::SP_ComputerIcon));
    icon.setContextMenu(&menu);
    icon.show();
    return QApplication::exec();
}
