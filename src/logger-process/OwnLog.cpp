#include "logger-process/OwnLog.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QFile>

#include <atomic>
#include <memory>
#include <mutex>

#include "common/Files.h"
#include "common/Folders.h"
#include "common/logging/ILoggerSink.h"
#include "common/logging/LogRecord.h"
#include "common/logging/Logger.h"

namespace loggerprocess {
namespace {

constexpr auto processName = "LoggerProcess";
constexpr int mostOldFiles = 5;
constexpr qint64 mostBytes = 1024 * 1024;

// In the order of Qt's message types.
constexpr const char* levelNames[] = {"Debug", "Warning", "Error", "Fatal", "Info"};

struct OwnLog {
    std::atomic<int> minimumLevel = defaultOwnLogLevel;

    std::mutex mutex;
    QDir folder;
    QString namePrefix;
    QString path;
};

// Never destroyed: Qt writes log lines while the process exits.
OwnLog& ownLog() {
    static auto& instance = *new OwnLog;
    return instance;
}

QFileInfoList listFiles(QDir::SortFlags order) {
    return ownLog().folder.entryInfoList({QString("*%1*").arg(processName)}, QDir::Files, order);
}

void removeOldOwnLogFiles() {
    const auto newestFirst = listFiles(QDir::Time);
    for (int i = mostOldFiles; i < newestFirst.size(); ++i) QFile::remove(newestFirst[i].filePath());
}

QString createOwnLogFile() {
    const auto time = QDateTime::currentDateTime().toString("yyyyMMdd__hh_mm_ss_zzz");
    return ownLog().folder.filePath(ownLog().namePrefix + processName + '_' + time + ".log");
}

QString openOwnLogFile() {
    const auto newestFirst = listFiles(QDir::Time);
    const bool isUsable = !newestFirst.isEmpty() && newestFirst.front().size() < mostBytes &&
                          newestFirst.front().suffix() == "log";
    return isUsable ? newestFirst.front().filePath() : createOwnLogFile();
}

void ownLogMessageHandler(QtMsgType type, const QMessageLogContext& context, const QString& message) {
    if (type + 1 < ownLog().minimumLevel) return;
    const std::lock_guard lock(ownLog().mutex);
    const auto line =
        QString("[%1][%2][%3][%4][%5]: ")
            .arg(QDateTime::currentDateTime().toString(Qt::ISODateWithMs))
            .arg(QCoreApplication::applicationPid())
            .arg(levelNames[type], processName, context.category ? context.category : "default");
    if (QFileInfo(ownLog().path).size() > mostBytes) {
        removeOldOwnLogFiles();
        ownLog().path = createOwnLogFile();
    }
    common::appendToFile(ownLog().path.toStdString(), (line + message + "\r\n").toStdString());
}

// Writes warnings of the client's libraries, for example when the crash handler can't be started.
class OwnLogSink final : public common::ILoggerSink {
public:
    OwnLogSink() : ILoggerSink("OwnLogSink") {}

    void write(const common::LogRecord& record, int) override {
        const QMessageLogger logger(nullptr, 0, nullptr, record.facility.c_str());
        if (record.level == common::ILogger::Level::Warning) {
            logger.warning("%s", record.message.c_str());
        } else {
            logger.critical("%s", record.message.c_str());
        }
    }
};

} // namespace

std::string setupOwnLog(const std::string& namePrefix) {
    ownLog().folder.setPath(QString::fromStdString(common::util::getServiceLogFolder().string()));
    ownLog().namePrefix = QString::fromStdString(namePrefix);
    removeOldOwnLogFiles();
    ownLog().path = openOwnLogFile();
    qInstallMessageHandler(ownLogMessageHandler);

    common::Logger::init(processName, common::ILogger::Level::Warning);
    common::Logger::addSink(std::make_shared<OwnLogSink>(), true, false);
    return ownLog().path.toStdString();
}

void setOwnLogLevel(int level) {
    ownLog().minimumLevel = level;
}

} // namespace loggerprocess
