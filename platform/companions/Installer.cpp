// The part of the Windows installer that the client needs. It removes the package that the client was
// installed from:
//
//     msiexec.exe /x PACKAGE /quiet
//
// This machine has no packages, so it only writes a line to the journal.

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
