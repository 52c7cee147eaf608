#include "logger-process/LogCache.h"

#include <QDataStream>
#include <QDir>
#include <QFile>
#include <QLoggingCategory>
#include <algorithm>

#include "common/Files.h"
#include "common/Folders.h"
#include "logger-process/JsonDataTypes.h"

namespace loggerprocess {
namespace {

Q_LOGGING_CATEGORY(category, "FileCacheHandler")

constexpr auto batchFiles = "CachedLogs";
constexpr auto openEventsFile = "CachedEvents.log";
constexpr auto timeFormat = "yyyyMMdd__hh_mm_ss_zzz";

const QDir& folder() {
    static const QDir folder(QString::fromStdString(common::util::getServiceFolder().string()));
    return folder;
}

QStringList listCacheFiles(QDir::SortFlags order = QDir::Name) {
    return folder().entryList({QString("%1*.log").arg(batchFiles)}, QDir::Files, order);
}

// The length and the text, as QDataStream writes a QByteArray.
QByteArray toRecord(const std::string& text) {
    QByteArray record;
    QDataStream(&record, QIODevice::WriteOnly).writeBytes(text.data(), static_cast<uint>(text.size()));
    return record;
}

// A record that was damaged by a crash or a disk error is no valid JSON, and is skipped.
std::vector<std::string> readRecords(QIODevice& file) {
    std::vector<std::string> records;
    QDataStream stream(file.read(common::mostOwnBytes));
    while (!stream.atEnd()) {
        QByteArray text;
        stream >> text;
        if (JsonDataTypes::isJsonObject(text.toStdString())) {
            records.push_back(text.toStdString());
        } else {
            qCWarning(category, "A record of %d bytes can't be read, it is left out", text.size());
        }
    }
    return records;
}

} // namespace

LogCache::LogCache() {
    for (const auto& unfinished : folder().entryList({QString("%1*.new").arg(batchFiles)}))
        QFile::remove(folder().filePath(unfinished));
    qint64 room = mostBytes / 2;
    for (const auto& name : listCacheFiles(QDir::Name | QDir::Reversed)) {
        QFile file(folder().filePath(name));
        room -= file.size();
        if (room < 0) file.remove();
    }
}

std::vector<LogCache::Batch> LogCache::readCachedLogs() {
    const auto names = listCacheFiles();
    if (names.isEmpty()) qCInfo(category, "No logs were cached before.");
    std::vector<Batch> batches;
    for (const auto& name : names) {
        const auto time =
            name.mid(static_cast<int>(strlen(batchFiles)) + 1, static_cast<int>(strlen(timeFormat)));
        _lastTime = std::max(_lastTime, QDateTime::fromString(time + "Z", QString(timeFormat) + "t"));

        const auto path = folder().filePath(name);
        QFile file(path);
        if (!file.open(QIODevice::ReadOnly)) {
            qCWarning(category) << "Couldn't open cache file with name:" << name;
            continue;
        }
        const auto records = readRecords(file);
        _batches[path] = static_cast<int>(records.size());
        for (const auto& text : records) batches.push_back({text, path});
        if (records.empty()) QFile::remove(path);
    }
    return batches;
}

LogCache::Batch LogCache::writeCachedLogs(std::string records) {
    const auto name = nextFileName();
    // The file gets its name when it is complete.
    QFile file(name + ".new");
    const auto record = toRecord(records);
    if (!file.open(QIODevice::WriteOnly | QIODevice::NewOnly | QIODevice::Unbuffered) ||
        file.write(record) != record.size() || !file.rename(name)) {
        qCWarning(category) << "Couldn't open file with name:" << batchFiles << file.errorString();
        file.remove();
        return {std::move(records), {}};
    }
    _batches[name] = 1;
    return {std::move(records), name};
}

void LogCache::remove(const Batch& batch) {
    const auto file = _batches.find(batch.file);
    if (file == _batches.end() || --file->second > 0) return;
    if (!QFile::remove(batch.file))
        qCWarning(category) << "Could not remove file after reading it:" << batch.file;
    _batches.erase(file);
}

std::vector<std::string> LogCache::readOpenEvents() {
    QFile file(folder().filePath(openEventsFile));
    return file.open(QIODevice::ReadOnly) ? readRecords(file) : std::vector<std::string>();
}

void LogCache::addOpenEvent(const std::string& event) {
    const auto record = toRecord(event);
    common::appendToFile(folder().filePath(openEventsFile).toStdString(),
                         {record.data(), static_cast<std::size_t>(record.size())});
}

void LogCache::clearOpenEvents() {
    QFile::remove(folder().filePath(openEventsFile));
}

QString LogCache::nextFileName() {
    // Local time, but marked as UTC: adding to it then ignores changes between summer and winter time.
    auto time = QDateTime::currentDateTime();
    time.setTimeSpec(Qt::UTC);
    _lastTime = _lastTime.isValid() ? std::max(time, _lastTime.addMSecs(1)) : time;
    return folder().filePath(QString("%1_%2.log").arg(batchFiles, _lastTime.toString(timeFormat)));
}

} // namespace loggerprocess
