// A library that leaves a file beside itself wherever it is loaded, by whichever path.
#include <dlfcn.h>

#include <filesystem>
#include <fstream>

__attribute__((constructor)) static void run() {
    Dl_info self{};
    if (dladdr(reinterpret_cast<void*>(&run), &self) != 0)
        std::ofstream(std::filesystem::canonical(self.dli_fname) += ".ran");
}
