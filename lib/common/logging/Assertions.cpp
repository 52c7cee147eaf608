#include <boost/assert.hpp>

#include "common/logging/Logger.h"

// Writes a failed assertion into the log. The program goes on.
namespace boost {

void assertion_failed_msg(const char* expression, const char* message, const char* function, const char* file,
                          long line) {
    common::Logger("assert").error(std::string(file) + ':' + std::to_string(line) + " Assertion failed:(" +
                                   expression + ") with message: \"" + (message ? message : "") +
                                   "\" in function " + function);
}

void assertion_failed(const char* expression, const char* function, const char* file, long line) {
    assertion_failed_msg(expression, "", function, file, line);
}

} // namespace boost
