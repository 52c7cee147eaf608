// A minimal Qt program with a window. The client's windows are compared with it.

#include <QApplication>
#include <QDialog>

int main(int count, char** arguments) {
    const QApplication application(count, arguments);
    QDialog dialog;
    dialog.show();
    return QApplication::exec();
}
