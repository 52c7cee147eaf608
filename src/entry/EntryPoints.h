#pragma once

#include "windows.h"

// What the shared library exports. Each runs one process of the client from start to exit and returns its
// exit code. Nothing happens when the library is loaded; every main reads the command line of the process
// itself.
extern "C" {
#define EXPORTED_MAIN(name)                                                                 \
    __attribute__((visibility("default"))) int name(HINSTANCE instance, HINSTANCE previous, \
                                                    LPSTR commandLine, int show)

EXPORTED_MAIN(SV_ServiceWinMain);
EXPORTED_MAIN(SV_UnattendedWinMain);
EXPORTED_MAIN(SV_UiWinMain);
EXPORTED_MAIN(SV_UnattendedUiWinMain);
EXPORTED_MAIN(SV_UnattendedRemoverWinMain);
EXPORTED_MAIN(SV_ProcessCheckerWinMain);
EXPORTED_MAIN(SV_LoggerProcessMain);
EXPORTED_MAIN(SV_ComponentTestWinMain);

#undef EXPORTED_MAIN
}
