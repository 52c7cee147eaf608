#pragma once

#include <stdexcept>

// Ends a command that can't be followed; says why.
class Refused : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};
