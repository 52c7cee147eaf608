// The code of the processes with windows lies in a library of its own. The other processes would need a third
// more time for their start with it.

#include <cstdio>

#include "common/Folders.h"
#include "entry/EntryPoints.h"
#include "system/ProgramStart.h"

namespace {

int runFromLibrary(const char* entryPoint) {
    const auto path = common::util::getModuleDirectory() / "libVeyradeskWindows.so";
    const auto library = common::util::loadModule(path);
    const auto run =
        library ? reinterpret_cast<decltype(&SV_UiWinMain)>(GetProcAddress(library, entryPoint)) : nullptr;
    if (run) return run(nullptr, nullptr, nullptr, 0);
    std::fprintf(stderr, "%s can't be loaded.\n", path.c_str());
    return 1;
}

} // namespace

int SV_UiWinMain(HINSTANCE, HINSTANCE, LPSTR, int) {
    return runFromLibrary("SV_UiWinMain");
}
int SV_UnattendedUiWinMain(HINSTANCE, HINSTANCE, LPSTR, int) {
    return runFromLibrary("SV_UnattendedUiWinMain");
}
