#pragma once

#include <stdexcept>

// Ends a command that is not possible, with the reason.
class Refused : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};
