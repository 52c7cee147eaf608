#pragma once

#include "windows.h"

// The functions that the shared library exports. Each one runs a process of the client from start to exit and
// returns its exit code. Loading the library does nothing else.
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
