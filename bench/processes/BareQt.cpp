// What the libraries alone take: a Qt program that has made a WebSocket and waits. It says when its loop
// runs, in nanoseconds since 1970, and stays until its input ends.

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
