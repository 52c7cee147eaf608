#include "platform/media/program/LongSearch.h"

namespace {

thread_local bool isLongSearchWanted = true;

} // namespace

void setLongSearch(bool isWanted) {
    isLongSearchWanted = isWanted;
}

// The linker leads the encoder's call to the second one, and ours to the library's. An encoder that finds no
// index does without.
extern "C" {
void makeLibrarysIndex(void* functions, void* picture, void* memory, void* index) asm("__real_" MAKE_INDEX);
void makeIndex(void* functions, void* picture, void* memory, void* index) asm("__wrap_" MAKE_INDEX);
}

void makeIndex(void* functions, void* picture, void* memory, void* index) {
    if (isLongSearchWanted) makeLibrarysIndex(functions, picture, memory, index);
}
