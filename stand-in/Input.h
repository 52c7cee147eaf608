#pragma once

#include <functional>
#include <string>
#include <thread>

// Reads lines from the standard input on a thread of its own. It can't be read like the network: that would
// change the mode of a terminal that other programs share.
class Input {
public:
    // Both functions are called on that thread. The second one is called at the end of the input.
    Input(std::function<void(std::string line)> take, std::function<void()> end);
    ~Input();

private:
    void run();

    const std::function<void(std::string)> _take;
    const std::function<void()> _end;
    int _stop[2];
    std::thread _thread;
};
