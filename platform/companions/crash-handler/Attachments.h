#pragma once

#include <filesystem>
#include <string>
#include <vector>

// Returns the part of a file that goes into a report. Of a long file, this is the end. In JSON, the values of
// members are hidden whose names contain one of the words. A file named .json with other content is left out.
std::string readAttachment(const std::filesystem::path& path, const std::vector<std::string>& secretWords);
