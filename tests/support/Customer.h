#pragma once

#include <cstdio>
#include <cstdlib>
#include <stdexcept>
#include <string>

#include "support/Built.h"

// Plays the customer in front of the client's windows on this machine, see tools/Customer.cpp.
namespace customer {

// The windows of a session, or the tray of an agent.
enum class Place { Windows, Tray };

inline std::string program(Place place) {
    return built("tools/customer") + (place == Place::Tray ? " --tray " : " ");
}

// Runs a command such as "say Hello!", "allow" or "pause". "look" returns all texts that the customer has
// seen.
inline std::string play(const std::string& command, Place place = Place::Windows) {
    std::string output;
    std::FILE* const pipe = popen((program(place) + command + " 2>&1").c_str(), "r");
    if (!pipe) throw std::runtime_error("the customer could not be played");
    for (int c; (c = std::fgetc(pipe)) != EOF;) output += static_cast<char>(c);
    if (pclose(pipe) != 0) throw std::runtime_error("customer " + command + ": " + output);
    return output;
}

// Waits until the customer sees the text. Returns false after a minute.
inline bool sees(const std::string& text, Place place = Place::Windows) {
    return std::system((program(place) + "wait '" + text + "' 60").c_str()) == 0;
}

} // namespace customer
