#pragma once

#include <map>
#include <string>
#include <vector>

#include <QDateTime>
#include <QString>

namespace loggerprocess {

// Stores events in files until the server has confirmed them, so that a crash loses none. The events name the
// session, so the files are in a folder that other users can't read.
class LogCache {
public:
    struct Batch {
        std::string records;
        // Empty when the file could not be written.
        QString file;
    };

    // The limit for all stored events. An agent without a network reports less in many days.
    static constexpr std::size_t mostBytes = 8 * 1024 * 1024;

    // Deletes the oldest files when they take more than half of the limit. The other half is for new events.
    LogCache();

    // The batches of earlier processes, oldest first.
    std::vector<Batch> readCachedLogs();
    Batch writeCachedLogs(std::string records);
    // Call this when a batch is confirmed or given up. The file is deleted when all its batches are removed.
    void remove(const Batch& batch);

    // The events of the batch that is not closed yet.
    std::vector<std::string> readOpenEvents();
    void addOpenEvent(const std::string& event);
    void clearOpenEvents();

private:
    QString nextFileName();

    // The number of batches in a file that are still needed.
    std::map<QString, int> _batches;
    // Files are read in the order of their names. The time in a name must increase, even if the clock is set
    // back.
    QDateTime _lastTime;
};

} // namespace loggerprocess
