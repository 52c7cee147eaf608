// The system's installer, as far as the client needs it: it removes the package that the client came in.
//
//     msiexec.exe /x PACKAGE /quiet
//
// There are no packages here, so it is a line in the journal.

#include <cstdio>
#include <exception>
#include <string>

#include "platform/system/Journal.h"

int main(int count, char** arguments) try {
    if (count != 4 || std::string(arguments[1]) != "/x" || std::string(arguments[3]) != "/quiet") {
        std::fputs("usage: msiexec.exe /x PACKAGE /quiet\n", stderr);
        return 1;
    }
    platform::journal("removed the package " + std::string(arguments[2]));
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
