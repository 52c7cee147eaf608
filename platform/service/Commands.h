#pragma once

#include <stdexcept>
#include <string>
#include <string_view>

#include "Request.h"
#include "Service.h"

// What a person or a test can tell the service while it runs: on its standard input, or over HTTP, always
// without TLS too, as /control/COMMAND/ARGUMENT or with the arguments as the body.

// A command that was given in a way that can't be followed; says why.
class Refused : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

// Returns the answer, in whole lines.
std::string obey(Service& service, std::string_view command);

inline constexpr std::string_view commandPath = "/control/";
Response answerCommand(Service& service, Request& request);

std::string commandHelp();
