#pragma once

#include <string>

namespace solvane::unattended {

// The way from the agent to one of its modules. There is none back.
class IIpc {
public:
    virtual ~IIpc() = default;
    virtual void send(const std::string& message) = 0;
};

} // namespace solvane::unattended
