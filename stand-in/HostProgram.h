#pragma once

#include <sys/types.h>

#include <boost/asio/posix/stream_descriptor.hpp>
#include <optional>
#include <string>
#include <vector>

#include "Network.h"

// A program that runs beside the service, ends with it, and is read line by line.
class HostProgram {
public:
    // The variable of its environment is written as NAME=value.
    HostProgram(const net::any_io_executor& executor, std::vector<std::string> arguments,
                const std::string& variable);
    ~HostProgram();
    HostProgram(const HostProgram&) = delete;
    HostProgram& operator=(const HostProgram&) = delete;

    // Errors too; nothing at the end of the output.
    std::optional<std::string> readLine(Yield yield);
    // Its output ends soon after.
    void end() const;
    // After the end of the output: whether it has done what it should.
    bool succeeded();

private:
    net::posix::stream_descriptor _output;
    std::string _received;
    pid_t _process = -1;
};
