// Helps the screen server on computers with a screen magnifier, or with hooks into the windows of other
// programs. This one has neither: the modules have nothing to offer, and the programs say so.

#ifdef IS_PROGRAM

#include <cstdio>
#include <cstdlib>

int main() {
    std::fputs("This computer has no screen magnifier.\n", stderr);
    return EXIT_FAILURE;
}

#endif
