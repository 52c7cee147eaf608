// A library that is preloaded into a program. With it, a folder named "slow" does not answer for half a
// minute.

#include <dirent.h>
#include <dlfcn.h>
#include <unistd.h>

#include <string>
#include <string_view>

extern "C" __attribute__((visibility("default"))) dirent* readdir(DIR* folder) {
    char path[4096] = {};
    const auto descriptor = "/proc/self/fd/" + std::to_string(dirfd(folder));
    const auto length = readlink(descriptor.c_str(), path, sizeof(path) - 1);
    const std::string_view name(path, length > 0 ? static_cast<std::size_t>(length) : 0);
    if (name.substr(name.rfind('/') + 1) == "slow") sleep(30);
    return reinterpret_cast<dirent* (*)(DIR*)>(dlsym(RTLD_NEXT, "readdir"))(folder);
}
