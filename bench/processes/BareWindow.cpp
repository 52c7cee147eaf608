// The least that Qt needs to show a window: what the client's windows are compared with.

#include <QApplication>
#include <QDialog>

int main(int count, char** arguments) {
    const QApplication application(count, arguments);
    QDialog dialog;
    dialog.show();
    return QApplication::exec();
}
