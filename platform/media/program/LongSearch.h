#pragma once

// For a screen, the library's H.264 looks all over the last picture for what has moved, and makes an index of
// it for that. This takes longer than everything else it does, and mostly for nothing; but no setting turns
// it off. So we stand between its parts, see CMakeLists.txt. For what is encoded next on this thread.
void setLongSearch(bool isWanted);
