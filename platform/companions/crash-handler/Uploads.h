#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <string>

#include "ReportStore.h"

// Sends the reports of a database to the monitoring server, on a thread of its own: first at the start, then
// every ten minutes.
class Uploads {
public:
    Uploads(const ReportStore& store, std::string address);

    // Sends the newest reports, too, and waits for that until the limit.
    void finish(std::chrono::seconds limit);

private:
    void run();
    void uploadAll() const;

    const ReportStore& _store;
    const std::string _address;
    std::mutex _mutex;
    std::condition_variable _changed;
    bool _isLastRound = false;
    bool _isDone = false;
};
