#pragma once

#include <sys/types.h>

#include <functional>
#include <string>

// Runs a part of a test in a separate process. The process ends with this object at the latest.
class ForkedProcess {
public:
    // Sends a line to the test.
    using Tell = std::function<void(const std::string& line)>;

    // The process ends when `work` returns, with its result as exit code. Fork before the test has threads.
    explicit ForkedProcess(const std::function<int(const Tell&)>& work);
    ~ForkedProcess();
    ForkedProcess(const ForkedProcess&) = delete;
    ForkedProcess& operator=(const ForkedProcess&) = delete;

    pid_t id() const { return _id; }
    // The next line from the process. It is empty when the process has ended, or after a long time without a
    // line.
    std::string hear();
    void signal(int signal) const;
    // The exit code, or the signal that ended it as a negative number.
    int wait();

private:
    pid_t _id;
    int _lines;
};
