#pragma once

#include <memory>

#include <QtGlobal>

namespace common {
class ILogger;
}

// Everything that Qt logs, on any thread, goes to the platform's logger. Without one it is dropped.
void qtPlatformMessageHandler(QtMsgType type, const QMessageLogContext& context, const QString& message);
void setQtPlatformLogger(std::shared_ptr<common::ILogger> logger);
