#pragma once

#include <stdexcept>
#include <string>
#include <vector>

using Arguments = std::vector<std::string>;

// A command of `machine`. The number of its arguments is checked before it runs.
struct Command {
    const char* name;
    // As the help shows them: NAME, or [NAME] for an optional one.
    const char* arguments;
    const char* help;
    void (*run)(const Arguments& arguments);
};

// Ends a command with a message for its user.
class Refusal : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

// All commands, in the order of the help. Each group has a file of its own.
extern const std::vector<Command> sessionCommands;
extern const std::vector<Command> accountCommands;
extern const std::vector<Command> settingCommands;
extern const std::vector<Command> processCommands;
extern const std::vector<Command> lookCommands;
