// Starts one of the client's processes. All of them stand in one library.

#include <dlfcn.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "entry/EntryPoints.h"
#include "platform/security/OwnLibrary.h"

namespace {

// Qt and OpenSSL read these variables of the user. They name libraries to load, and the screen for the
// windows. A standard user could run code in a process with more rights, and a technician could click the
// windows elsewhere.
void clearLibraryVariables() {
    std::vector<std::string> names;
    for (char** entry = environ; *entry; ++entry) {
        const std::string_view variable(*entry);
        for (const std::string_view reader : {"QT_", "QML", "FONTCONFIG_", "OPENSSL_"}) {
            if (variable.substr(0, reader.size()) == reader)
                names.emplace_back(variable.substr(0, variable.find('=')));
        }
    }
    for (const auto& name : names) unsetenv(name.c_str());
}

} // namespace

int main() {
    clearLibraryVariables();
    // By its whole path: a search would find other files first.
    const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const auto library = folder / "libVeyradeskRemoteSupport.so";
    const auto path = platform::ownLibrary(library);
    void* const client = path.empty() ? nullptr : dlopen(path.c_str(), RTLD_NOW | RTLD_GLOBAL);
    auto* const run =
        client ? reinterpret_cast<decltype(&SV_ServiceWinMain)>(dlsym(client, ENTRY_POINT)) : nullptr;
    if (!run) {
        std::fprintf(stderr, "%s can't be loaded.\n", library.c_str());
        return 1;
    }
    char commandLine[] = "";
    return run(nullptr, nullptr, commandLine, 1);
}
