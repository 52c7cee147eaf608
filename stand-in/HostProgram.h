#pragma once

#include <sys/types.h>

#include <boost/asio/posix/stream_descriptor.hpp>
#include <optional>
#include <string>
#include <vector>

#include "Network.h"

// Runs a program that ends with this one, and reads its output line by line.
class HostProgram {
public:
    // The environment variable has the form NAME=value.
    HostProgram(const net::any_io_executor& executor, std::vector<std::string> arguments,
                const std::string& variable);
    ~HostProgram();
    HostProgram(const HostProgram&) = delete;
    HostProgram& operator=(const HostProgram&) = delete;

    // Also returns lines of the error output. Returns nothing at the end.
    std::optional<std::string> readLine(Yield yield);
    // The output ends soon after this.
    void end() const;
    // Returns whether the program has succeeded. Only after the end of its output.
    bool succeeded();

private:
    net::posix::stream_descriptor _output;
    std::string _received;
    pid_t _process = -1;
};
