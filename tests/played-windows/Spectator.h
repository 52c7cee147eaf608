#pragma once

#include <functional>
#include <string>
#include <utility>

#include "common/tasks/ITaskQueue.h"
#include "qt-platform/IQtSocketPlugin.h"
#include "support/Anybody.h"

namespace solvane::ui {

// Tells over a local socket what a person in front of a process would see, a line each, and brings what that
// person does, a line each, too. "look" asks for everything so far.
class Spectator {
public:
    // The queue must outlive the object.
    Spectator(IQtSocketPlugin& platform, const std::string& name, common::ITaskQueue& queue,
              std::function<void(const std::string& verb, const std::string& rest)> act)
        : _act(std::move(act)), _server(platform.createLocalSocketServer(name, anybody)) {
        _server->setMessageHandler([this, &queue](std::string command) {
            queue.push([this, command = std::move(command)] { obey(command); });
        });
    }

    void see(const std::string& line) {
        _seen += (_seen.empty() ? "" : "\n") + line;
        _server->writeData(line);
    }
    void refuse() { _server->writeData("There is no such question, or no such command."); }

private:
    void obey(const std::string& command) {
        if (command == "look") return static_cast<void>(_server->writeData("all\n" + _seen));
        const auto space = command.find(' ');
        _act(command.substr(0, space), space == std::string::npos ? "" : command.substr(space + 1));
    }

    const std::function<void(const std::string&, const std::string&)> _act;
    std::string _seen;
    const QtOwned<ILocalSocketServer> _server;
};

} // namespace solvane::ui
