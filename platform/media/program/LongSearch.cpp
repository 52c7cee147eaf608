#include "platform/media/program/LongSearch.h"

namespace {

thread_local bool isLongSearchWanted = true;

} // namespace

void setLongSearch(bool isWanted) {
    isLongSearchWanted = isWanted;
}

// The linker redirects the encoder's calls to the functions with "wrap" in their names. The functions with
// "real" are the library's own. The encoder also works without an index and without scrolled rows.
extern "C" {
void makeLibrarysIndex(void* functions, void* picture, void* memory, void* index) asm("__real_" MAKE_INDEX);
void makeIndex(void* functions, void* picture, void* memory, void* index) asm("__wrap_" MAKE_INDEX);

void findLibrarysRows(void* now, void* before, int width, int height, int x, int y,
                      void* found) asm("__real_" FIND_ROWS);
void findRows(void* now, void* before, int width, int height, int x, int y,
              void* found) asm("__wrap_" FIND_ROWS);
}

void makeIndex(void* functions, void* picture, void* memory, void* index) {
    if (isLongSearchWanted) makeLibrarysIndex(functions, picture, memory, index);
}

void findRows(void* now, void* before, int width, int height, int x, int y, void* found) {
    if (isLongSearchWanted) findLibrarysRows(now, before, width, height, x, y, found);
}
