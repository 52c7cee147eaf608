#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

namespace common {

// The thread that delivers log records. It sleeps until it is told of one, and then waits 50 ms for those
// that follow it. Once enabled it runs while there are loggers: the last one to go waits for a last delivery,
// so that a process that just ends loses nothing.
class LogFlusher {
public:
    explicit LogFlusher(std::function<void()> deliver);

    void enable();
    // Returns after a last delivery.
    void disable();

    // Without `mayStart` and `mayStop` they only count: for threads that hold what a delivery needs.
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
    // A stopped thread may still be delivering when the next one starts; this tells them apart.
    unsigned _generation = 0;
    int _loggers = 0;
    bool _isEnabled = false;
    Need _need = Need::None;
};

} // namespace common
