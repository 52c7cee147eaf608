#include "logger-process/UpdaterLog.h"

#include <QBuffer>
#include <QFile>
#include <QLoggingCategory>
#include <algorithm>

#include "common/Files.h"
#include "common/logging/LogEvent.h"

namespace loggerprocess {
namespace {

Q_LOGGING_CATEGORY(category, "LogCollector")

constexpr auto updaterLog = "service/UnattendedUpdater.csv";
constexpr auto finishMark = "finished";
constexpr qint64 endBytes = 10;

constexpr std::string common::LogEvent::*fields[] = {
    &common::LogEvent::time,
    &common::LogEvent::level,
    &common::LogEvent::app,
    &common::LogEvent::facility,
    nullptr,
    &common::LogEvent::sessionId,
    &common::LogEvent::message,
    &common::LogEvent::processId,
    &common::LogEvent::threadId,
};

} // namespace

bool updaterLogExists() {
    return QFile::exists(updaterLog);
}

bool isUpdaterFinished() {
    QFile file(updaterLog);
    if (!file.open(QIODevice::ReadOnly)) return false;
    file.seek(std::max<qint64>(0, file.size() - endBytes));
    if (!file.read(endBytes).contains(finishMark)) return false;
    qCInfo(category, "Finished signal found.");
    return true;
}

std::vector<std::string> readUpdaterLog() {
    QFile file(updaterLog);
    if (!file.open(QIODevice::ReadOnly)) {
        qCWarning(category, "Cannot open updater log file");
        return {};
    }
    QBuffer content;
    content.setData(file.read(common::mostOwnBytes));
    content.open(QIODevice::ReadOnly);
    std::vector<std::string> events;
    while (!content.atEnd()) {
        auto line = QString::fromLocal8Bit(content.readLine());
        while (line.endsWith('\n') || line.endsWith('\r')) line.chop(1);
        const auto values = line.split(';');
        if (values.size() < static_cast<int>(std::size(fields))) {
            qCWarning(category) << "Could not create JsonLogEvents. " << values;
            continue;
        }
        common::LogEvent event({}, {});
        for (std::size_t i = 0; i < std::size(fields); ++i) {
            auto& field = fields[i] ? event.*fields[i] : event.metric.tag;
            field = values[static_cast<int>(i)].toStdString();
        }
        if (const auto text = event.toJsonText()) events.push_back(*text);
    }
    return events;
}

void removeUpdaterLog() {
    if (!QFile::remove(updaterLog))
        qCWarning(category, "Could not remove the updater log, it will be sent again");
}

} // namespace loggerprocess
