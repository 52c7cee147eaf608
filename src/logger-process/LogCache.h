#pragma once

#include <map>
#include <string>
#include <vector>

#include <QDateTime>
#include <QString>

namespace loggerprocess {

// Keeps what the server has not confirmed in files, so that no end of the process, orderly or not, loses it.
// They name the session, so they lie where only the service gets.
class LogCache {
public:
    struct Batch {
        std::string records;
        // Empty when it could not be written.
        QString file;
    };

    // Of all that waits for the server. An agent without network reports less in many days.
    static constexpr std::size_t mostBytes = 8 * 1024 * 1024;

    // Removes what is beyond half of that, the oldest first. The rest is for what comes now.
    LogCache();

    // What earlier processes have left, oldest first.
    std::vector<Batch> readCachedLogs();
    Batch writeCachedLogs(std::string records);
    // The batch is confirmed or given up. Its file goes when that holds for all that is in it.
    void remove(const Batch& batch);

    // The events of the batch that is still open.
    std::vector<std::string> readOpenEvents();
    void addOpenEvent(const std::string& event);
    void clearOpenEvents();

private:
    QString nextFileName();

    // How many batches of a file are still needed.
    std::map<QString, int> _batches;
    // Files are read in the order of their names, whatever the clock does.
    QDateTime _lastTime;
};

} // namespace loggerprocess
