#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <string>

#include "ReportStore.h"

// Brings the reports of a database to the monitoring server, on a thread of its own: at the start, then every
// ten minutes what the server has not yet taken.
class Uploads {
public:
    Uploads(const ReportStore& store, std::string address);

    // One more round, with what has come just now. Waits for it no longer than the limit.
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
