#pragma once

#include <utility>

#include <QLoggingCategory>
#include <QMetaObject>
#include <QObject>

// Has the object's own thread make the call, after everything that was posted there before. The name is for
// the log.
template <typename Call>
bool post(QObject* object, const QLoggingCategory& category, const char* name, Call&& call) {
    if (QMetaObject::invokeMethod(object, std::forward<Call>(call), Qt::QueuedConnection)) return true;
    QMessageLogger().critical(category, "failed to call %s", name);
    return false;
}
