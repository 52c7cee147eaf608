#pragma once

#include <string>
#include <variant>

// What the two ends of a link over message queues say to each other.
namespace interprocess::protocol {

struct ConnectTo {
    std::string to;
    std::string from;
};
struct ConnectAccepted {
    std::string from;
};
struct ConnectRejected {};
// Answered with a Shutdown.
struct Disconnect {};
struct Shutdown {};
struct Ping {
    std::string id;
};
struct Pong {
    std::string id;
};
struct Data {
    std::string json;
};

using Command =
    std::variant<ConnectTo, ConnectAccepted, ConnectRejected, Disconnect, Shutdown, Ping, Pong, Data>;

// {"command":{"id":"aB3","$":"Ping"}}
std::string toJson(const Command& command);
// False for a text that is no command; the command then keeps its value.
bool fromJson(const std::string& json, Command& command);

} // namespace interprocess::protocol
