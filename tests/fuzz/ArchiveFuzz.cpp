// An archive that came over the net. Whatever it holds, nothing of it lands outside its folder.

#include <cstdlib>
#include <fstream>
#include <iterator>

#include "Examples.h"
#include "common/ZipArchive.h"
#include "support/TestMachine.h"

namespace {

// The folder is made at the first call and shared by the mutator and every run, so each run
// overwrites the files of the one before.
const TestMachine& machine() {
    static const TestMachine instance;
    return instance;
}

// The options are pasted into the ZipFile call, so they must be empty or begin with a comma. The
// text a.txt has 303 bytes, of which 300 are equal, so deflate makes it much shorter than the
// stored form.
std::string makeArchive(const std::string& options) {
    const auto folder = machine().folder() / "example";
    std::filesystem::create_directories(folder / "bin");
    std::ofstream(folder / "bin" / "a.txt") << std::string(300, 'a') << "bcd";
    std::ofstream(folder / "b") << "short";
    const auto command = "cd '" + folder.string() +
                         "' && rm -f x.zip && /usr/bin/python3 -c \"import zipfile\n"
                         "z = zipfile.ZipFile('x.zip', 'w'" +
                         options +
                         ")\n"
                         "for n in ('bin/', 'bin/a.txt', 'b'): z.write(n)\nz.close()\"";
    if (std::system(command.c_str()) != 0) std::abort();
    std::ifstream file(folder / "x.zip", std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

} // namespace

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maximum,
                                               unsigned seed) {
    static const Examples examples({makeArchive(""), makeArchive(", zipfile.ZIP_DEFLATED")});
    return examples.mutate(data, size, maximum, seed);
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const auto package = machine().folder() / "package.zip";
    std::ofstream(package, std::ios::binary).write(reinterpret_cast<const char*>(data), size);
    const auto target = machine().folder() / "target";
    // A runtime_error is the accepted way to refuse an archive. Another kind of exception leaves
    // this function and counts as a failure.
    try {
        common::ZipArchive archive(package);
        while (archive.next()) {
            const std::filesystem::path name(archive.name());
            // This works on the text alone: "../x" ends beside the target, and an absolute name
            // replaces the target. The slash in the prefix also rules out a neighbour such as
            // "target2".
            const auto place = (target / name).lexically_normal().string();
            if (name.empty() || place.rfind(target.string() + '/', 0) != 0) std::abort();
            // The callback says yes 99 times for an entry and no from the 100th call on, which
            // bounds what a small input can unpack. The file has a fixed place, so the entry's
            // name is judged but never used for writing.
            int pieces = 0;
            if (!archive.isFolder())
                archive.unpack(machine().folder() / "file", [&] { return ++pieces < 100; });
        }
    } catch (const std::runtime_error&) {
        // It says what is wrong.
    }
    return 0;
}
