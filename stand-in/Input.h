#pragma once

#include <functional>
#include <string>
#include <thread>

// Reads lines from the standard input. It does so on a thread of its own: others share a terminal, so it must
// not be switched to the way in which the network is read.
class Input {
public:
    // Both are called on that thread; the second one at the end of the input.
    Input(std::function<void(std::string line)> take, std::function<void()> end);
    ~Input();

private:
    void run();

    const std::function<void(std::string)> _take;
    const std::function<void()> _end;
    int _stop[2];
    std::thread _thread;
};
