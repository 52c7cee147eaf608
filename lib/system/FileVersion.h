#pragma once

#include <string>

// What a program file tells about itself; empty when it tells nothing.
// "10.0.19041.1"
std::string getFileVersion(const std::wstring& path);
// Also true when the first text is no version.
bool isOlderVersion(const std::string& version, const std::string& other);
std::wstring getFileDescription(const std::wstring& path);
