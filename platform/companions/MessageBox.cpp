// Shows a message box for a program without windows of its own. The first argument is the title.

#include <QApplication>
#include <QMessageBox>

int main(int count, char** arguments) {
    const QApplication application(count, arguments);
    if (count != 3) return 1;
    const auto answer =
        QMessageBox::warning(nullptr, QString::fromUtf8(arguments[1]), QString::fromUtf8(arguments[2]));
    return answer == QMessageBox::Ok ? 0 : 1;
}
