#include "entry/EntryPoints.h"

int main() {
    char commandLine[] = "";
    return ENTRY_POINT(nullptr, nullptr, commandLine, 1);
}
