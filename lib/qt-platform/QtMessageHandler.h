#pragma once

#include <memory>

#include <QtGlobal>

namespace common {
class ILogger;
}

// Sends Qt's log lines from all threads to the platform's logger. Without a logger they are dropped.
void qtPlatformMessageHandler(QtMsgType type, const QMessageLogContext& context, const QString& message);
void setQtPlatformLogger(std::shared_ptr<common::ILogger> logger);
