#pragma once

#include <stdexcept>
#include <string>
#include <vector>

using Arguments = std::vector<std::string>;

// One thing that `machine` can do. Its arguments are counted before it runs.
struct Command {
    const char* name;
    // As the help shows them: NAME, or [NAME] for what may be left out.
    const char* arguments;
    const char* help;
    void (*run)(const Arguments& arguments);
};

// Ends a command with a sentence for the person who gave it.
class Refusal : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

// The commands, in the order of the help; each group has a file of its own.
extern const std::vector<Command> sessionCommands;
extern const std::vector<Command> accountCommands;
extern const std::vector<Command> settingCommands;
extern const std::vector<Command> processCommands;
extern const std::vector<Command> lookCommands;
