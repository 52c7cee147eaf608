#pragma once

// For a screen, the library's H.264 makes an index of each picture, to find again what was somewhere else
// before. That takes longer than everything else it does, and mostly for nothing; but no setting turns it
// off. So we stand between its parts, see CMakeLists.txt. For what is encoded next on this thread.
void setLongSearch(bool isWanted);
