#pragma once

#include <utility>

#include <QLoggingCategory>
#include <QMetaObject>
#include <QObject>

// Runs the call on the thread of the object, after everything that was posted there before. The log shows the
// name.
template <typename Call>
bool post(QObject* object, const QLoggingCategory& category, const char* name, Call&& call) {
    if (QMetaObject::invokeMethod(object, std::forward<Call>(call), Qt::QueuedConnection)) return true;
    QMessageLogger().critical(category, "failed to call %s", name);
    return false;
}
