#include "support/HostPrograms.h"

#include <cstdio>
#include <cstdlib>
#include <memory>
#include <stdexcept>

void runOnHost(const std::string& command) {
    if (std::system((command + " > /dev/null").c_str()) != 0)
        throw std::runtime_error("this fails: " + command);
}

std::string outputOf(const std::string& command) {
    const std::unique_ptr<std::FILE, decltype(&pclose)> pipe(popen(command.c_str(), "re"), &pclose);
    std::string output;
    for (int c; (c = std::fgetc(pipe.get())) != EOF;) output += static_cast<char>(c);
    return output;
}
