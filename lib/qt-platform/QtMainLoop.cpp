#include "qt-platform/QtMainLoop.h"

#include <utility>

#include <QCoreApplication>
#include <QSocketNotifier>

void QtMainLoop::run() {
    _isStopped = false;
    while (!_isStopped) QCoreApplication::exec();
}

void QtMainLoop::stop() {
    _isStopped = true;
    QCoreApplication::exit();
}

common::IMainLoop::Watch QtMainLoop::watch(int descriptor, std::function<void()> onReadable) {
    auto notifier = std::make_shared<QSocketNotifier>(descriptor, QSocketNotifier::Read);
    QObject::connect(notifier.get(), &QSocketNotifier::activated, notifier.get(), std::move(onReadable));
    return notifier;
}
