// Shows the cost of the libraries alone: a Qt program that makes a WebSocket and waits. It prints the time
// when its loop begins, in nanoseconds since 1970, and runs until its input ends.

#include <unistd.h>

#include <chrono>
#include <cstdio>

#include <QCoreApplication>
#include <QSocketNotifier>
#include <QTimer>
#include <QWebSocket>

int main(int count, char** arguments) {
    const QCoreApplication application(count, arguments);
    const QWebSocket socket;
    const QSocketNotifier input(STDIN_FILENO, QSocketNotifier::Read);
    QObject::connect(&input, &QSocketNotifier::activated, [] { QCoreApplication::quit(); });
    QTimer::singleShot(0, [] {
        const auto now = std::chrono::system_clock::now().time_since_epoch();
        std::printf("%lld\n", static_cast<long long>(std::chrono::nanoseconds(now).count()));
        std::fflush(stdout);
    });
    return QCoreApplication::exec();
}
