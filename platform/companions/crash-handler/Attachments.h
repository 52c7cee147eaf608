#pragma once

#include <filesystem>
#include <string>

// Returns the part of a file that goes into a report. Of a long file, this is the end. In JSON, secrets are
// hidden. A file named .json with other content is left out.
std::string readAttachment(const std::filesystem::path& path);
