// Overwrites all memory that a process frees. TLS, Qt, messages and JSON make copies of a password, which
// would stay readable until the memory is used again.
//
// The C library lets a program replace these two functions for all its libraries.

#include <malloc.h>

#include <cstddef>
#include <cstdlib>
#include <cstring>

extern "C" {
void __libc_free(void* memory);
void* __libc_realloc(void* memory, std::size_t size);
}

namespace {

// A picture is no secret, and takes its time.
constexpr std::size_t largest = 256 * 1024;

std::size_t secretRoom(void* memory) {
    const auto room = memory ? malloc_usable_size(memory) : 0;
    return room <= largest ? room : 0;
}

} // namespace

extern "C" void free(void* memory) {
    if (const auto room = secretRoom(memory)) explicit_bzero(memory, room);
    __libc_free(memory);
}

// The C library would leave the content in the old place.
extern "C" void* realloc(void* memory, std::size_t size) {
    const auto room = secretRoom(memory);
    if (room == 0 || size == 0) return __libc_realloc(memory, size);
    if (size <= room) {
        explicit_bzero(static_cast<char*>(memory) + size, room - size);
        return __libc_realloc(memory, size);
    }
    void* const larger = malloc(size);
    if (!larger) return nullptr;
    std::memcpy(larger, memory, room);
    free(memory);
    return larger;
}
