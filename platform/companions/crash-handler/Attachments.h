#pragma once

#include <filesystem>
#include <string>
#include <vector>

// What a report takes along of a file: its latest part when it is long. Of JSON, the values of all members
// whose name contains one of the words are hidden; a file named .json that is none is left out.
std::string readAttachment(const std::filesystem::path& path, const std::vector<std::string>& secretWords);
