#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <system_error>

namespace common {

// Puts a file where the path says. What stood there moves to `former`, if there is such a place: a program
// that runs can't give way otherwise.
bool takePlace(const std::wstring& path, const std::wstring& fresh, const wchar_t* former);

// Puts the content where the path says, whole or not at all: it is written and flushed beside its place and
// then renamed. After a failure, a full disk say, the old file is as it was. Other users of the computer
// cannot read it.
bool replaceFile(const std::wstring& path, std::string_view content);

// The same for a text that may end with blanks, also where the disk is full: a spare file beside it keeps
// room for the next 16 KB, and then changes places with it. Only for a file that no other process reads: who
// is at it meanwhile gets blanks.
bool replaceFileFromSpare(const std::wstring& path, std::string text);
// Makes the spare file, as long as there is some room. False when there is too little.
bool keepSpare(const std::wstring& path);
// Removes the file, and lets nobody else have its room before there is a whole spare one.
std::error_code removeIntoSpare(const std::wstring& path);
std::wstring spareOf(const std::wstring& path);
// Stands beside a file as long as it is older than what should be in it.
std::filesystem::path outdatedMarkOf(const std::wstring& path);

// Removes what processes have left beside the file that were killed while they replaced it.
void removeUnfinished(const std::wstring& path);

} // namespace common
