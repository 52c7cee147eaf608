#pragma once

#include <cstdio>
#include <cstdlib>
#include <stdexcept>
#include <string>

#include "support/Built.h"

// The customer in front of the user interface that runs on this machine: see tools/Customer.cpp.
namespace customer {

// The windows of a session, or the tray of an agent.
enum class Place { Windows, Tray };

inline std::string program(Place place) {
    return built("tools/customer") + (place == Place::Tray ? " --tray " : " ");
}

// Says what is there to see so far, a line each, or does something: "say Hello!", "allow", "pause".
inline std::string play(const std::string& command, Place place = Place::Windows) {
    std::string output;
    std::FILE* const pipe = popen((program(place) + command + " 2>&1").c_str(), "r");
    if (!pipe) throw std::runtime_error("the customer could not be played");
    for (int c; (c = std::fgetc(pipe)) != EOF;) output += static_cast<char>(c);
    if (pclose(pipe) != 0) throw std::runtime_error("customer " + command + ": " + output);
    return output;
}

// Whether a text comes in sight in time.
inline bool sees(const std::string& text, Place place = Place::Windows) {
    return std::system((program(place) + "wait '" + text + "' 60").c_str()) == 0;
}

} // namespace customer
