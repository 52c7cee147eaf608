#include "common/ZipArchive.h"

#include <minizip/unzip.h>

#include <algorithm>
#include <cstdio>
#include <stdexcept>
#include <utility>
#include <vector>

namespace common {
namespace {

constexpr std::size_t pieceSize = 256 * 1024;
// A longer text is no file name.
constexpr std::size_t longestName = 512;

[[noreturn]] void fail(const std::string& what) {
    throw std::runtime_error(what);
}

// Whether the path leads out of the folder.
bool leadsOut(const std::string& name) {
    if (name.front() == '/' || (name.size() > 1 && name[1] == ':')) return true;
    const std::filesystem::path path(name);
    return std::find(path.begin(), path.end(), "..") != path.end();
}

std::uint64_t sizeOf(const std::filesystem::path& path) {
    std::error_code error;
    const auto size = std::filesystem::file_size(path, error);
    return error ? 0 : size;
}

} // namespace

// Lets the ZIP library read the file.
struct ZipArchive::Access {
    static void* open(const Source& source) {
        zlib_filefunc64_def functions{};
        functions.zopen64_file = [](void* source, const void*, int) { return source; };
        functions.zread_file = [](void*, void* stream, void* out, uLong size) {
            return read(of(stream), out, size);
        };
        functions.ztell64_file = [](void*, void* stream) {
            return static_cast<ZPOS64_T>(of(stream).file.tellg());
        };
        functions.zseek64_file = [](void*, void* stream, ZPOS64_T offset, int origin) {
            return seek(of(stream), offset, origin);
        };
        functions.zclose_file = [](void*, void*) { return 0; };
        functions.zerror_file = [](void*, void* stream) { return of(stream).file.bad() ? 1 : 0; };
        functions.opaque = const_cast<Source*>(&source);
        return source.file.is_open() ? unzOpen2_64("", &functions) : nullptr;
    }

private:
    static Source& of(void* stream) { return *static_cast<Source*>(stream); }

    static uLong read(Source& source, void* out, uLong size) {
        const auto position = static_cast<std::uint64_t>(source.file.tellg());
        const auto left = position < source.size ? source.size - position : 0;
        source.file.read(static_cast<char*>(out),
                         static_cast<std::streamsize>(std::min<std::uint64_t>(size, left)));
        const auto count = static_cast<uLong>(source.file.gcount());
        source.file.clear(source.file.rdstate() & std::ios::badbit);
        return count;
    }

    static long seek(Source& source, ZPOS64_T offset, int origin) {
        if (origin == ZLIB_FILEFUNC_SEEK_CUR) offset += static_cast<ZPOS64_T>(source.file.tellg());
        if (origin == ZLIB_FILEFUNC_SEEK_END) offset += source.size;
        if (offset > source.size) return -1;
        return source.file.seekg(static_cast<std::streamoff>(offset)) ? 0 : -1;
    }
};

ZipArchive::ZipArchive(const std::filesystem::path& path)
    : ZipArchive(std::ifstream(path, std::ios::binary), sizeOf(path), path) {}

ZipArchive::ZipArchive(std::ifstream file, std::uint64_t size, const std::filesystem::path& path)
    : _source(new Source{std::move(file), size}), _archive(Access::open(*_source), &unzClose) {
    if (!_archive) fail("Could not read zipfile: " + path.string());
    unz_global_info64 information;
    if (unzGetGlobalInfo64(_archive.get(), &information) != UNZ_OK)
        fail("Could not read file global info: " + path.string());
    _left = information.number_entry;
}

bool ZipArchive::next() {
    if (_left == 0) return false;
    --_left;
    if (std::exchange(_hasBegun, true) && unzGoToNextFile(_archive.get()) != UNZ_OK)
        fail("Could not read next file.");

    std::vector<char> name(longestName + 1);
    unz_file_info64 information;
    if (unzGetCurrentFileInfo64(_archive.get(), &information, name.data(), longestName, nullptr, 0, nullptr,
                                0) != UNZ_OK)
        fail("Could not read file info");
    _name = name.data();
    // A longer name has been cut, and one with a NUL seems shorter than it is.
    if (_name.empty() || _name.size() != information.size_filename) fail("An entry has no proper name");
    _size = information.uncompressed_size;
    std::replace(_name.begin(), _name.end(), '\\', '/');
    if (leadsOut(_name)) fail("An entry would lie elsewhere: " + _name);
    return true;
}

void ZipArchive::unpack(const std::filesystem::path& path, const GoesOn& goesOn) {
    if (unzOpenCurrentFile(_archive.get()) != UNZ_OK) fail("Could not open file");
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "wb"), &std::fclose);
    if (!file) fail("Could not open destination file");
    // The pieces are large already.
    std::setvbuf(file.get(), nullptr, _IONBF, 0);

    std::vector<char> piece(pieceSize);
    std::uint64_t unpacked = 0;
    int size = 0;
    while ((size = unzReadCurrentFile(_archive.get(), piece.data(), pieceSize)) > 0) {
        if (std::fwrite(piece.data(), 1, static_cast<std::size_t>(size), file.get()) !=
            static_cast<std::size_t>(size))
            fail("Could not write file");
        unpacked += static_cast<std::uint64_t>(size);
        if (goesOn && !goesOn()) fail("Given up");
    }
    // The library compares the checksum here.
    if (size == 0) size = unzCloseCurrentFile(_archive.get());
    if (size < 0) fail("Error: " + std::to_string(size));
    if (unpacked != _size) fail("A file has another size than it should");
    // A full disk may be reported only here.
    if (std::fclose(file.release()) != 0) fail("Could not write file");
}

} // namespace common
