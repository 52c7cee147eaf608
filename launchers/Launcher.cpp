// Starts one of the client's processes. All of them stand in one library.

#include <dlfcn.h>

#include <cstdio>
#include <filesystem>

#include "entry/EntryPoints.h"
#include "platform/system/FileOwner.h"

int main() {
    // From exactly here, and only our own: in a folder of downloads, others may have put files under all
    // names that a search would try.
    const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const auto library = folder / "libVeyradeskRemoteSupport.so";
    void* const client =
        platform::isOwnFile(library) ? dlopen(library.c_str(), RTLD_NOW | RTLD_GLOBAL) : nullptr;
    auto* const run =
        client ? reinterpret_cast<decltype(&SV_ServiceWinMain)>(dlsym(client, ENTRY_POINT)) : nullptr;
    if (!run) {
        std::fprintf(stderr, "%s can't be loaded.\n", library.c_str());
        return 1;
    }
    char commandLine[] = "";
    return run(nullptr, nullptr, commandLine, 1);
}
