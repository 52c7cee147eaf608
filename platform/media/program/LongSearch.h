#pragma once

// For pictures of a screen, the H.264 encoder searches the whole last picture for moved parts, and builds an
// index for that. This takes longer than all its other work and seldom finds anything, but no setting turns
// it off. So these functions replace parts of the encoder, see CMakeLists.txt. The value applies to the next
// picture that this thread encodes.
void setLongSearch(bool isWanted);
