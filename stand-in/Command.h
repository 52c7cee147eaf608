#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Refused.h"
#include "Service.h"

// One thing that a person, the technician's page or a test can tell the service. Groups of them have a file
// each, and stand together in Commands.cpp.
struct Command {
    std::string_view name;
    // As the help shows them: NAME, or [NAME] for what may be left out.
    const char* arguments;
    const char* help;
    // Gets the rest of the line, or of the request: the last argument may be any text. Returns the answer in
    // whole lines, and may take its time.
    std::string (*run)(Service& service, std::string_view arguments, Yield yield);
    bool onlyAsks = false;
};

// Takes the next word off the arguments.
std::string_view takeWord(std::string_view& arguments);
// Whoever types commands needn't have a name.
inline std::string_view nameIn(std::string_view arguments) {
    return arguments.empty() ? "Alex" : arguments;
}
unsigned toNumber(std::string_view text, unsigned least, unsigned most);

extern const std::vector<Command> serverCommands;
extern const std::vector<Command> sessionCommands;
extern const std::vector<Command> deviceCommands;
