// The tools program that lies beside the client: what the service can't do from its own session.

#include <cstdio>
#include <exception>
#include <string_view>

#include "platform/system/Journal.h"

int main(int count, char** arguments) try {
    if (count == 2 && std::string_view(arguments[1]) == "-CtrlAltDel") {
        platform::journal("Ctrl+Alt+Del");
        return 0;
    }
    std::fputs("usage: VeyradeskTools32.exe -CtrlAltDel\n", stderr);
    return 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
