#pragma once

#include <string>
#include <string_view>

namespace common {

// Puts a file where the path says. What stood there moves to `former`, if there is such a place: a program
// that runs can't give way otherwise.
bool takePlace(const std::wstring& path, const std::wstring& fresh, const wchar_t* former);

// Puts the content where the path says, whole or not at all: it is written and flushed beside its place and
// then renamed. On a full disk the client's logs make way for it. After a failure the old file is as it was.
// Other users of the computer cannot read it.
bool replaceFile(const std::wstring& path, std::string_view content);

// Removes what processes have left beside the file that were killed while they replaced it.
void removeUnfinished(const std::wstring& path);

} // namespace common
