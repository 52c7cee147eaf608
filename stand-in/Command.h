#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Refused.h"
#include "Service.h"

// A command to the servers, from a person, the technician's page or a test. Each group of commands has a
// file. Commands.cpp lists them all.
struct Command {
    std::string_view name;
    // As the help shows them: NAME, or [NAME] for an optional one.
    const char* arguments;
    const char* help;
    // Gets the rest of the line or of the request, so the last argument can be any text. Returns the answer
    // in whole lines. It may take some time.
    std::string (*run)(Service& service, std::string_view arguments, Yield yield);
    bool onlyAsks = false;
};

// Removes the next word from the arguments and returns it.
std::string_view takeWord(std::string_view& arguments);
// The name of the technician. A person who types commands can leave it out.
inline std::string_view nameIn(std::string_view arguments) {
    return arguments.empty() ? "Alex" : arguments;
}
unsigned toNumber(std::string_view text, unsigned least, unsigned most);

extern const std::vector<Command> serverCommands;
extern const std::vector<Command> sessionCommands;
extern const std::vector<Command> deviceCommands;
