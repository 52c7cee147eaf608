#include "qt-platform/QtMessageHandler.h"

#include <mutex>
#include <optional>

#include <QString>

#include "common/logging/Logger.h"

namespace {

std::mutex mutex;
std::shared_ptr<common::ILogger> platformLogger;

std::optional<common::ILogger::Level> levelOf(QtMsgType type) {
    using Level = common::ILogger::Level;
    switch (type) {
        case QtDebugMsg:
            return Level::Debug;
        case QtInfoMsg:
            return Level::Info;
        case QtWarningMsg:
            return Level::Warning;
        case QtCriticalMsg:
            return Level::Error;
        case QtFatalMsg:
            return Level::Fatal;
    }
    return std::nullopt;
}

std::shared_ptr<common::ILogger> currentLogger() {
    const std::lock_guard lock(mutex);
    return platformLogger;
}

} // namespace

void setQtPlatformLogger(std::shared_ptr<common::ILogger> logger) {
    const std::lock_guard lock(mutex);
    platformLogger.swap(logger);
}

void qtPlatformMessageHandler(QtMsgType type, const QMessageLogContext& context, const QString& message) {
    const auto logger = currentLogger();
    const auto level = levelOf(type);
    if (!logger || !level) return;

    auto text = message.toStdString();
    if (context.category) text = "[ " + std::string(context.category) + " ] " + text;
    logger->log(*level, logger->fullName(), text, {});
    // Qt ends the process when this function returns.
    if (type == QtFatalMsg) common::Logger::flush();
}
