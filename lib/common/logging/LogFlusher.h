#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

namespace common {

// The thread that gives log records to the sinks. After the first record, it waits 50 ms for others. It runs
// while there are loggers. The last logger waits for a last delivery, so that no record is lost at the
// process's end.
class LogFlusher {
public:
    explicit LogFlusher(std::function<void()> deliver);

    void enable();
    // Ends the thread after a last delivery.
    void disable();

    // Without `mayStart` and `mayStop`, they only count. Threads need that while they hold a lock that a
    // delivery needs.
    void addLogger(bool mayStart);
    void removeLogger(bool mayStop);

    enum class Need { None, Soon, Now };
    void call(Need need);

private:
    void start();
    void stop(std::unique_lock<std::mutex> lock);
    void run(unsigned generation);

    const std::function<void()> _deliver;
    std::mutex _mutex;
    std::condition_variable _wake;
    std::thread _thread;
    // Tells a new thread from a stopped one that still delivers.
    unsigned _generation = 0;
    int _loggers = 0;
    bool _isEnabled = false;
    Need _need = Need::None;
};

} // namespace common
