#include "entry/EntryPoints.h"

#include <cstdio>

namespace {

int notBuiltYet(const char* process) {
    std::fprintf(stderr, "%s is not built yet.\n", process);
    return 1;
}

} // namespace

int SV_ServiceWinMain(HINSTANCE, HINSTANCE, LPSTR, int) { return notBuiltYet("The attended service"); }
int SV_UnattendedWinMain(HINSTANCE, HINSTANCE, LPSTR, int) { return notBuiltYet("The unattended agent"); }
int SV_UiWinMain(HINSTANCE, HINSTANCE, LPSTR, int) { return notBuiltYet("The user interface"); }
int SV_UnattendedUiWinMain(HINSTANCE, HINSTANCE, LPSTR, int) { return notBuiltYet("The tray interface"); }
int SV_UnattendedRemoverWinMain(HINSTANCE, HINSTANCE, LPSTR, int) { return notBuiltYet("The remover"); }
int SV_ProcessCheckerWinMain(HINSTANCE, HINSTANCE, LPSTR, int) { return notBuiltYet("The process checker"); }
int SV_LoggerProcessMain(HINSTANCE, HINSTANCE, LPSTR, int) { return notBuiltYet("The logger process"); }
int SV_ComponentTestWinMain(HINSTANCE, HINSTANCE, LPSTR, int) { return notBuiltYet("The component test"); }
