// A library that leaves a file beside itself wherever it is loaded.
#include <dlfcn.h>

#include <fstream>
#include <string>

__attribute__((constructor)) static void run() {
    Dl_info self{};
    if (dladdr(reinterpret_cast<void*>(&run), &self) != 0)
        std::ofstream(std::string(self.dli_fname) + ".ran");
}
